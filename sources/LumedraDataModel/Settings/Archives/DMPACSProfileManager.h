#pragma once

#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraInfrastructure/Values/DMVectorManager.h"

// Owns the PACS profiles, and knows which one is selected. Besides those in the list there is a default profile, which
// is selected until another one is, and when the list has become empty. What the manager does not hold throws.
class DMPACSProfileManager {
public:
    using Profiles = DMVectorManager<DMPACSProfile>;

    static constexpr int maximumNumberOfProfiles = 99; // for the user interface to check

    DMPACSProfileManager() = default;
    DMPACSProfileManager(const DMPACSProfileManager&) = delete;
    DMPACSProfileManager& operator=(const DMPACSProfileManager&) = delete;

    const Profiles& GetProfiles() const { return profiles; }
    DMPACSProfile* GetProfileAt(int index) const;
    DMPACSProfile* FindProfile(std::string_view name) const;      // the first one, exactly; null: there is none
    DMPACSProfile* GetProfileByName(std::string_view name) const; // which there has to be
    bool ProfileExists(std::string_view name) const { return FindProfile(name) != nullptr; }
    bool Contains(const DMPACSProfile* profile) const; // the default profile counts

    int AddProfile(const DMPACSProfile& profile); // a copy, whose index is returned; not of a profile held here
    // The target takes the values. One that is not held here is added first.
    void SetProfile(DMPACSProfile& target, const DMPACSProfile& values);
    // Deletes the profile, and selects the first one if it was selected. False when it is read-only: then it stays.
    bool RemoveProfile(const DMPACSProfile* profile);

    DMPACSProfile* GetSelectedProfile() const { return selectedProfile; } // never null
    DMPACSProfile* SelectProfile(DMPACSProfile* profile);

    DMPACSProfile* GetDefaultProfile() { return &defaultProfile; }

private:
    Profiles profiles;
    DMPACSProfile defaultProfile{{},    nullptr, nullptr, nullptr, DMSelectionFilter(SelectionType::MostRecentStudy),
                                 false, true,    false};
    DMPACSProfile* selectedProfile = &defaultProfile;
};
