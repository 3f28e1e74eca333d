#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolderList.h"

#include "LumedraDataModel/LoadResourceString.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileFoldersSetting.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfilesSetting.h"
#include "LumedraDataModel/Settings/Archives/DMSearchFilterList.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

namespace {

std::string GetNameOrNone(const DMNamedObject* object) {
    return object ? object->GetName() : LoadResourceString(text::None);
}

std::string Describe(const DMPACSProfile& profile) {
    constexpr auto emptyLine = "\r\n\r\n";
    return LoadResourceString(text::ProfileArchiveLocation) + GetNameOrNone(profile.GetArchiveLocation()) +
           LoadResourceString(text::ProfileSearchFilter) + GetNameOrNone(&profile.GetQueryFilter()) +
           LoadResourceString(text::ProfileFolder) + GetNameOrNone(profile.GetParentFolder()) + emptyLine +
           LoadResourceString(profile.IsAdHocQuery() ? text::CustomQueryYes : text::CustomQueryNo) + emptyLine +
           LoadResourceString(profile.ShowsQueryResultsOnly() ? text::QueryResultsOnlyYes : text::QueryResultsOnlyNo) +
           emptyLine + LoadResourceString(profile.ShowsWorkListViewer() ? text::ShowsWorkList : text::ShowsImageViewer);
}

std::string Describe(const DMPACSProfileFolder& folder) {
    std::string text = LoadResourceString(text::PacsProfiles) + ":";
    for (const auto* profile : folder.GetProfiles())
        text += "\r\n - " + profile->GetName();
    return text;
}

} // namespace

bool DMPACSProfileFolderList::LoadPACSProfileFolders() {
    return DMPACSProfileFoldersSetting(*this).Load();
}

void DMPACSProfileFolderList::SavePACSProfileFolders() {
    RequireSaved(DMPACSProfileFoldersSetting(*this).Save(), "Could not save the folders of the PACS-Profiles.\n");
}

DMPACSProfilesSetting DMPACSProfileFolderList::GetProfilesSetting() {
    return {profiles, *this, archiveLocations, searchFilters};
}

bool DMPACSProfileFolderList::LoadPACSProfiles() {
    return GetProfilesSetting().Load();
}

void DMPACSProfileFolderList::SavePACSProfiles() {
    RequireSaved(GetProfilesSetting().Save(), "Could not write the sub-key while saving the PACS-Profiles.\n");
}

void DMPACSProfileFolderList::LoadSelectedPACSProfile() {
    GetProfilesSetting().LoadSelection();
}

bool DMPACSProfileFolderList::SaveSelectedPACSProfile() {
    return GetProfilesSetting().SaveSelection();
}

void DMPACSProfileFolderList::CreateDefaultPACSProfileFolders() {
    for (const unsigned nameId : {text::PreDefinedProfiles, text::UserDefinedProfiles})
        Add(std::make_unique<DMPACSProfileFolder>(platform::LoadString(nameId)));
}

void DMPACSProfileFolderList::CreateDefaultPACSProfiles() {
    auto* firstLocation = archiveLocations.GetCount() > 0 ? archiveLocations[0] : nullptr;
    AddDefaultPACSProfile(text::LocalToday, firstLocation,
                          searchFilters.FindSearchFilter(platform::LoadString(text::Today)), false);
    AddDefaultPACSProfile(text::LocalAllArchive, firstLocation, nullptr, false);
    AddDefaultPACSProfile(text::QueryCriteria, archiveLocations.GetMasterArchiveLocation(), nullptr, true);
}

void DMPACSProfileFolderList::AddDefaultPACSProfile(unsigned nameId, DMArchiveLocation* location,
                                                    DMSearchFilter* filter, bool isAdHocQuery) {
    DMPACSProfile profile(platform::LoadString(nameId), location, filter, nullptr,
                          DMSelectionFilter(SelectionType::MostRecentStudy), isAdHocQuery, true, false);
    profile.SetReadOnly(true);
    FileProfile(*profiles.GetProfileAt(profiles.AddProfile(profile)));
}

// Into the folder that it names, else into the first one.
void DMPACSProfileFolderList::FileProfile(DMPACSProfile& profile) {
    if (GetCount() == 0)
        CreateDefaultPACSProfileFolders();
    auto* folder = profile.GetParentFolder();
    (folder ? folder : (*this)[0])->AddProfile(profile);
}

void DMPACSProfileFolderList::UpdatePACSProfile(DMPACSProfile& profile, const DMPACSProfile& values) {
    profiles.SetProfile(profile, values);
    for (const auto& folder : *this)
        folder->RemoveAllProfiles();
    for (const auto& held : profiles.GetProfiles()) {
        if (IsAbsent(held->GetParentFolder()))
            held->SetParentFolder(nullptr);
        FileProfile(*held);
    }
}

bool DMPACSProfileFolderList::RemovePACSProfile(const DMPACSProfile* profile) {
    if (!profile || !profiles.RemoveProfile(profile))
        return false;
    for (const auto& folder : *this)
        folder->RemoveProfile(profile);
    return true;
}

void DMPACSProfileFolderList::RemovePACSProfiles(const PACSProfiles& toRemove) {
    for (const auto* profile : toRemove)
        if (!profile->IsReadOnly())
            RemovePACSProfile(profile);
        else
            platform::ShowMessageBox(platform::FormatString(text::CannotRemoveProfile, {profile->GetName()}));
}

std::vector<std::string> DMPACSProfileFolderList::DescribePACSProfiles() const {
    std::vector<std::string> texts;
    std::ranges::transform(profiles.GetProfiles(), std::back_inserter(texts),
                           [](const auto& profile) { return Describe(*profile); });
    return texts;
}

void DMPACSProfileFolderList::UpdatePACSProfileFolder(const DMPACSProfileFolder& folder,
                                                      const DMPACSProfileFolder& values) {
    Update(folder, values);
    SortByNames();
}

void DMPACSProfileFolderList::RenamePACSProfileFolder(int index, const std::string& name) {
    if (!IsValidIndex(index))
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Passed pacs profile folder index is out of range.\n");
    (*this)[index]->SetName(name);
}

void DMPACSProfileFolderList::RemovePACSProfileFolder(const DMPACSProfileFolder* folder) {
    if (!folder)
        return;
    if (folder->IsReadOnly()) {
        platform::ShowMessageBox(platform::FormatString(text::CannotRemoveFolder, {folder->GetName()}));
        return;
    }
    const auto orphans =
        FindPACSProfiles(profiles, [=](const auto& profile) { return profile.GetParentFolder() == folder; });
    Remove(folder);
    for (auto* profile : orphans) {
        profile->SetParentFolder(nullptr);
        FileProfile(*profile);
    }
}

bool DMPACSProfileFolderList::MayDeletePACSProfileFolder(std::string_view name) const {
    const auto* folder = FindPACSProfileFolder(name);
    if (!folder)
        return false;
    if (folder->IsReadOnly()) {
        platform::ShowMessageBox(platform::FormatString(text::CannotRemoveFolder, {name}));
        return false;
    }
    const auto filed = folder->GetProfiles();
    if (!GetPermission().IsAdministrator() && std::ranges::any_of(filed, &DMPACSProfile::IsReadOnly)) {
        platform::ShowMessageBox(platform::LoadString(text::FolderWithReadOnlyProfiles));
        return false;
    }
    const auto question = platform::FormatString(text::FolderProfiles, {name}) + ListNames(filed) +
                          platform::LoadString(text::FolderDeletionQuestion);
    return filed.empty() || platform::ShowMessageBox({.text = question,
                                                      .buttons = platform::MessageBoxButtons::YesNo,
                                                      .defaultIsNo = true}) == platform::IDYES;
}

void DMPACSProfileFolderList::DeletePACSProfileFolder(std::string_view name) {
    const auto* folder = FindPACSProfileFolder(name);
    if (!folder || folder->IsReadOnly())
        return;
    RemovePACSProfiles(PACSProfiles(folder->GetProfiles()));
    RemovePACSProfileFolder(folder);
}

std::vector<std::string> DMPACSProfileFolderList::DescribePACSProfileFolders() const {
    std::vector<std::string> texts;
    std::ranges::transform(*this, std::back_inserter(texts), [](const auto& folder) { return Describe(*folder); });
    return texts;
}
