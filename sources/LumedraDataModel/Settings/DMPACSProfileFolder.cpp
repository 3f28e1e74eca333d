#include "LumedraDataModel/Settings/DMPACSProfileFolder.h"

#include "LumedraDataModel/Settings/DMPACSProfile.h"
#include "Platform/StringTable.h"
#include "Platform/TextIds.h"

DMPACSProfileFolder::DMPACSProfileFolder(const std::string& name, Profiles profiles)
    : DMNamedObject(name.empty() ? platform::LoadString(text::UndefinedFolder) : name), profiles(std::move(profiles)) {}

void DMPACSProfileFolder::AddProfile(DMPACSProfile& profile) {
    profile.SetParentFolder(this);
    profiles.push_back(&profile);
}

void DMPACSProfileFolder::RemoveProfile(const DMPACSProfile* profile) {
    if (const auto found = std::ranges::find(profiles, profile); found != profiles.end())
        profiles.erase(found);
}
