#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"

DMPACSProfile* DMPACSProfileManager::GetProfileAt(int index) const {
    if (!profiles.IsValidIndex(index))
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Index does not refer to an existing PACS profile.\n");
    return profiles[index];
}

DMPACSProfile* DMPACSProfileManager::FindProfile(std::string_view name) const {
    const auto found = std::ranges::find_if(profiles, [=](const auto& profile) { return profile->HasName(name); });
    return found != profiles.end() ? found->get() : nullptr;
}

DMPACSProfile* DMPACSProfileManager::GetProfileByName(std::string_view name) const {
    if (auto* profile = FindProfile(name))
        return profile;
    throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Couldn't find PACS profile.\n");
}

bool DMPACSProfileManager::Contains(const DMPACSProfile* profile) const {
    return profile == &defaultProfile || !profiles.IsAbsent(profile);
}

int DMPACSProfileManager::AddProfile(const DMPACSProfile& profile) {
    if (Contains(&profile))
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "PACS profile already exists.\n");
    return profiles.Add(std::make_unique<DMPACSProfile>(profile));
}

void DMPACSProfileManager::SetProfile(DMPACSProfile& target, const DMPACSProfile& values) {
    auto& held = Contains(&target) ? target : *profiles[AddProfile(target)];
    held = values;
}

bool DMPACSProfileManager::RemoveProfile(const DMPACSProfile* profile) {
    if (!Contains(profile))
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "PACS profile does not exist.\n");
    if (profile->IsReadOnly())
        return false;
    const bool wasSelected = profile == selectedProfile;
    profiles.Remove(profile);
    if (wasSelected)
        selectedProfile = profiles.GetCount() > 0 ? profiles[0] : &defaultProfile;
    return true;
}

DMPACSProfile* DMPACSProfileManager::SelectProfile(DMPACSProfile* profile) {
    if (!Contains(profile))
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "PACS profile does not exist.\n");
    selectedProfile = profile;
    return selectedProfile;
}
