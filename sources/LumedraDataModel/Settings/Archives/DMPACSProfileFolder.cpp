#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolder.h"

#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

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
