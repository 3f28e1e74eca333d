#include "LumedraGUI/Dialogs/Searches/EditSearchFilters.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolderList.h"
#include "LumedraDataModel/Settings/Archives/DMSearchFilterList.h"
#include "LumedraGUI/Dialogs/Common/EditList.h"
#include "LumedraGUI/Dialogs/Searches/DMSearchFilterEditDialog.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

std::string EditSearchFilters(DMLumedraDoc& document, QWidget* parent) {
    DMSearchFilterList& filters = document.GetSearchFilters();
    DMPACSProfileFolderList& profiles = document.GetPACSProfileFolders(); // which know filters by their names
    const auto edit = [&](const DMSearchFilter& filter) {
        DMSearchFilterEditDialog dialog(filter, GetOtherNames(filters, filter), parent);
        if (dialog.DoModal() != platform::IDOK)
            return;
        filters.UpdateSearchFilter(filter, dialog.GetSearchFilter());
        profiles.SavePACSProfiles();
    };
    const auto remove = [&](const std::string& name) {
        filters.DeleteSearchFilter(name);
        filters.SaveSearchFilters();
        profiles.SavePACSProfiles();
    };
    return EditList({.caption = platform::LoadString(text::SearchFilters),
                     .getNames = [&] { return filters.GetNames(); },
                     .getDescriptions = [&] { return filters.DescribeSearchFilters(); },
                     .mayRemove = [&](const std::string& name) { return filters.MayDeleteSearchFilter(name); },
                     .remove = remove,
                     .create = [&] { edit(DMSearchFilter()); },
                     .edit = [&](const std::string& name) { edit(*filters.FindSearchFilter(name)); }},
                    parent);
}
