#pragma once

#include "Platform/Dialogs/Dialog.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

#include <string>
#include <vector>

class DMDicomConnectivityConfiguration;

// Edits an archive location: a DICOM archive in the network, or a folder with a DICOMDIR.
class DMDataBaseLocationEditDialog : public platform::Dialog {
public:
    // The archive must know how to reach this workstation: the dialog tells what it has to be told.
    DMDataBaseLocationEditDialog(const DMArchiveLocation& edited, std::vector<std::string> otherNames,
                                 const DMDicomConnectivityConfiguration& workstation, QWidget* parent);

    const DMArchiveLocation& GetLocation() const { return location; } // after OK as the user wants it

private:
    QLayout* NewArchiveFields(const DMDicomConnectivityConfiguration& workstation);
    QLayout* NewMediumFields();
    void EnableFields();
    void OnOK() override;

    DMArchiveLocation location;
    const std::vector<std::string> otherNames;

    std::string name;
    int type; // which button is on
    int port;
    std::string aeTitle;
    std::string spoolDirectory;
    std::string dicomDirDirectory;
    bool useWorkingDirectory;
};
