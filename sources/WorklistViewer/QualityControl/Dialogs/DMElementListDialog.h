#pragma once

#include "Platform/Dialogs/Dialog.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

class DMArchiveLocation;
class DMQCActionEdit;
class DMSearchFilter;
class ElementTable;

// Finds the patient, study or series whose data the images of an action are to take over: in the archive, or among the
// requests on a modality work-list server.
class DMElementListDialog : public platform::Dialog {
public:
    DMElementListDialog(DMQCActionEdit& action, const DMArchiveLocation& workListServer, QWidget* parent = nullptr);

    const DMDicomTreeElement& GetSelectedElement() const; // owned by the dialog
    bool IsWorkListServerChosen() const;                  // then the element is an order

private:
    void QueryWith(int edit, int button, std::uint32_t tag);
    bool OnInitDialog() override;
    void OnOK() override;
    void OfferLevels();

    void QueryFreely();
    void Query(const DMSearchFilter& filter);
    std::optional<int> FindMatch(const DMSearchFilter& filter) const;
    void QueryArchive(const DMSearchFilter& filter);
    void QueryWorkListServer(const DMSearchFilter& filter);
    void ForgetResults();
    void ShowResults();
    std::string DescribeTask() const;
    void OnSelectionChanged();
    bool CheckRequest(const DMDicomTreeElement& request);
    void CompleteName(DMDicomTreeElement& match) const;

    std::optional<int> FindChosenLevel() const;

    DMQCActionEdit& action;
    const DMArchiveLocation& workListServer;
    DMWorkList results;
    bool hasUserChosenLevel = false;
    ElementTable* table;
};
