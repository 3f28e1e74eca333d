#pragma once

#include "LumedraInfrastructure/Values/DMNamedObject.h"

#include <vector>

class DMPACSProfile;

// A group of PACS profiles, for display only. It does not own them.
class DMPACSProfileFolder : public DMNamedObject {
public:
    using Profiles = std::vector<DMPACSProfile*>;

    // An empty name becomes "UndefinedFolder".
    explicit DMPACSProfileFolder(const std::string& name, Profiles profiles = {});

    const Profiles& GetProfiles() const { return profiles; }
    void AddProfile(DMPACSProfile& profile); // which learns its folder; at the end, even when it is there already
    void RemoveProfile(const DMPACSProfile* profile); // only its first entry
    void RemoveAllProfiles() { profiles.clear(); }

private:
    Profiles profiles;
};
