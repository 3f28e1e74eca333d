#pragma once

#include "LumedraGUI/Dialogs/Searches/DMDicomAttributesEditDialog.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"

#include <string>
#include <vector>

// Edits a search filter: its name and what it looks for.
class DMSearchFilterEditDialog : public DMDicomAttributesEditDialog {
public:
    // The other filters must have other names, in any letter case.
    DMSearchFilterEditDialog(const DMSearchFilter& filter, std::vector<std::string> otherNames, QWidget* parent);

    DMSearchFilter GetSearchFilter() const; // after OK as the user wants it

private:
    bool OnInitDialog() override;
    void OnOK() override;

    const DMSearchFilter filter;
    const std::vector<std::string> otherNames;
    std::string name;
};
