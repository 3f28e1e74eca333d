#pragma once

#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "Platform/Dialogs/Dialog.h"

#include <string>
#include <vector>

class DMLumedraDoc;

// Edits a PACS profile: which archive it asks, for what, and what is shown then. Archive locations and search filters
// can be made and edited on the way.
class DMPACSProfileEditDialog : public platform::Dialog {
public:
    DMPACSProfileEditDialog(DMLumedraDoc& document, const DMPACSProfile& edited, std::vector<std::string> otherNames,
                            QWidget* parent);

    const DMPACSProfile& GetProfile() const { return profile; } // after OK as the user wants it

private:
    void ShowFolders();
    void ShowLocations(const DMArchiveLocation* chosen);
    void ShowSearchFilters(const DMSearchFilter* chosen);
    DMArchiveLocation* GetLocation() const; // null when there is none to choose
    DMSearchFilter* GetSearchFilter() const;
    void EditLocations();
    void EditFilters();
    void EnableQueryOptions();
    void OnOK() override;

    DMLumedraDoc& document;
    DMPACSProfile profile;
    const std::vector<std::string> otherNames;

    std::string name;
    bool hasNoFilter;
    bool asksForCriteria;
    bool showsResultsOnly;
    int viewer; // which button is on
};
