#pragma once

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/EmptySettings.h"
#include "LumedraDataModel/Hanging/DealDisplaySets.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Dialogs/MessageBox.h"

#include <QImage>

#include <memory>
#include <string>
#include <vector>

// A workstation without windows: the document, started with nothing stored, and what the program around it does on the
// road from a query to the images. Nobody reads its message boxes: they are errors, unless a test answers them.
class Workstation : private platform::CommandTarget, private platform::MessageBoxPresenter {
public:
    Workstation();
    ~Workstation() override;

    // As the program does when it begins and ends.
    void Start();
    void Close();
    DMLumedraDoc& GetDocument() { return *document; }

    // All profiles ask this archive from now on.
    void UseArchive(const DMArchiveLocation& location);

    // These start an operation and wait for its end. False when it fails or takes too long.
    bool QueryProfile(const std::string& name);
    bool ExpandPatient(const std::string& patientId);
    bool ViewImages(const std::string& hangingProtocol);

    void StartViewing(); // the selected images in the selected protocol; does not wait for them

    // What the viewports of the protocol show: the frames and, of each monitor, a picture.
    std::vector<std::size_t> CountShownFrames();
    std::vector<QImage> DrawMonitors();

    std::vector<unsigned> commands; // that the document has given to the application, but of progress
    std::vector<std::string> errors;

private:
    bool OnCmdMsg(unsigned id, int code, const std::any& extra) override;
    int Show(const platform::MessageBoxRequest& request) override;
    Deal GetDeal() const;
    bool WaitForQuery();

    EmptySettings settings;
    platform::CommandTarget* formerApplication;
    platform::MessageBoxPresenter* formerPresenter;
    std::unique_ptr<DMLumedraDoc> document;
};
