#include "LumedraGUI/Dialogs/Archives/EditPacsProfiles.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolderList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/Settings/Archives/DMSearchFilterList.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Dialogs/Archives/DMPACSProfileEditDialog.h"
#include "LumedraGUI/Dialogs/Common/EditList.h"
#include "LumedraGUI/Dialogs/Common/NameEditDialog.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

namespace {

void CreatePacsProfile(DMLumedraDoc& document, QWidget* parent) {
    if (document.GetPACSProfileManager().GetProfiles().GetCount() >= DMPACSProfileManager::maximumNumberOfProfiles) {
        platform::ShowMessageBox(platform::LoadString(text::TooManyProfiles));
        return;
    }
    const DMSearchFilterList& filters = document.GetSearchFilters();
    DMPACSProfile profile({}, nullptr, filters.GetCount() > 0 ? filters[0] : nullptr, nullptr,
                          DMSelectionFilter(SelectionType::MostRecentStudy), false, true, false);
    EditPacsProfile(document, profile, parent);
}

bool MayRemove(const DMPACSProfile& profile) {
    if (profile.IsReadOnly())
        platform::ShowMessageBox(platform::FormatString(text::CannotRemoveProfile, {profile.GetName()}));
    return !profile.IsReadOnly();
}

void RemovePacsProfile(DMLumedraDoc& document, const std::string& name) {
    if (document.GetPACSProfileFolders().RemovePACSProfile(document.GetPACSProfileManager().GetProfileByName(name)))
        ShowAndSaveProfiles(document);
}

} // namespace

// Bars and menus first: they show what there is, also when it cannot be saved.
void ShowAndSaveProfiles(DMLumedraDoc& document) {
    document.UpdateAllViews(nullptr, hint::PACSProfilesChanged);
    platform::RunApplicationCommand(command::RebuildPacsProfileMenus);
    document.GetPACSProfileFolders().SavePACSProfileFolders();
    document.GetPACSProfileFolders().SavePACSProfiles();
}

void EditPacsProfile(DMLumedraDoc& document, DMPACSProfile& profile, QWidget* parent) {
    const auto& profiles = document.GetPACSProfileManager().GetProfiles();
    DMPACSProfileEditDialog dialog(document, profile, GetOtherNames(profiles, profile), parent);
    if (dialog.DoModal() != platform::IDOK)
        return;
    document.GetPACSProfileFolders().UpdatePACSProfile(profile, dialog.GetProfile());
    ShowAndSaveProfiles(document);
}

void EditPacsProfiles(DMLumedraDoc& document, QWidget* parent) {
    const DMPACSProfileManager& profiles = document.GetPACSProfileManager();
    EditList(
        {.caption = platform::LoadString(text::PacsProfilesBar),
         .getNames = [&] { return GetNames(profiles.GetProfiles()); },
         .getDescriptions = [&] { return document.GetPACSProfileFolders().DescribePACSProfiles(); },
         .mayRemove = [&](const std::string& name) { return MayRemove(*profiles.GetProfileByName(name)); },
         .remove = [&](const std::string& name) { RemovePacsProfile(document, name); },
         .create = [&] { CreatePacsProfile(document, parent); },
         .edit = [&](const std::string& name) { EditPacsProfile(document, *profiles.GetProfileByName(name), parent); }},
        parent);
}

void EditPacsProfileFolders(DMLumedraDoc& document, QWidget* parent) {
    DMPACSProfileFolderList& folders = document.GetPACSProfileFolders();
    const auto edit = [&](const DMPACSProfileFolder& folder) {
        NameEditDialog dialog("Edit PACS Profile Folder", "PACS Profile Folder &name:", folder.GetName(),
                              GetOtherNames(folders, folder), parent);
        if (dialog.DoModal() != platform::IDOK)
            return;
        DMPACSProfileFolder renamed = folder;
        renamed.SetName(dialog.GetName());
        folders.UpdatePACSProfileFolder(folder, renamed);
        ShowAndSaveProfiles(document);
    };
    const auto remove = [&](const std::string& name) {
        folders.DeletePACSProfileFolder(name);
        ShowAndSaveProfiles(document);
    };
    EditList({.caption = platform::LoadString(text::PacsProfileFolders),
              .getNames = [&] { return folders.GetNames(); },
              .getDescriptions = [&] { return folders.DescribePACSProfileFolders(); },
              .mayRemove = [&](const std::string& name) { return folders.MayDeletePACSProfileFolder(name); },
              .remove = remove,
              .create = [&] { edit(DMPACSProfileFolder({})); },
              .edit = [&](const std::string& name) { edit(*folders.FindPACSProfileFolder(name)); }},
             parent);
}
