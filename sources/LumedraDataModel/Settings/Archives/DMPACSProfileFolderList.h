#pragma once

#include "LumedraDataModel/Queries/FindPACSProfiles.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolder.h"
#include "LumedraDataModel/Settings/DMConfigurationList.h"

#include <string>
#include <vector>

class DMArchiveLocation;
class DMArchiveLocationList;
class DMPACSProfilesSetting;
class DMSearchFilter;
class DMSearchFilterList;

// The folders in which the PACS profiles are filed, and the upkeep of the profiles, which belong to their manager.
// Every profile that is loaded has a folder.
class DMPACSProfileFolderList : public DMConfigurationList<DMPACSProfileFolder> {
public:
    DMPACSProfileFolderList(DMPACSProfileManager& profiles, DMArchiveLocationList& archiveLocations,
                            DMSearchFilterList& searchFilters)
        : profiles(profiles), archiveLocations(archiveLocations), searchFilters(searchFilters) {}

    // Loading answers false when there is none then.
    bool LoadPACSProfileFolders(); // before the profiles
    void SavePACSProfileFolders();
    void CreateDefaultPACSProfileFolders();
    bool LoadPACSProfiles();
    void SavePACSProfiles(); // and which one is selected
    void CreateDefaultPACSProfiles();
    void LoadSelectedPACSProfile(); // the first one when the stored one is gone
    bool SaveSelectedPACSProfile();

    // Adds the profile when the manager does not hold it, and files all profiles anew.
    void UpdatePACSProfile(DMPACSProfile& profile, const DMPACSProfile& values);
    bool RemovePACSProfile(const DMPACSProfile* profile);  // false when it is read-only: it stays
    void RemovePACSProfiles(const PACSProfiles& toRemove); // and tells the user which ones are read-only
    std::vector<std::string> DescribePACSProfiles() const;

    DMPACSProfileFolder* FindPACSProfileFolder(std::string_view name) const { return FindByName(*this, name); }
    void UpdatePACSProfileFolder(const DMPACSProfileFolder& folder, const DMPACSProfileFolder& values); // or adds it
    void RenamePACSProfileFolder(int index, const std::string& name);
    void RemovePACSProfileFolder(const DMPACSProfileFolder* folder); // unless it is read-only; its profiles stay
    bool MayDeletePACSProfileFolder(std::string_view name) const;    // asks the user when it has profiles
    void DeletePACSProfileFolder(std::string_view name);             // with its profiles
    std::vector<std::string> DescribePACSProfileFolders() const;

private:
    DMPACSProfilesSetting GetProfilesSetting();
    void AddDefaultPACSProfile(unsigned nameId, DMArchiveLocation* location, DMSearchFilter* filter, bool isAdHocQuery);
    void FileProfile(DMPACSProfile& profile);

    DMPACSProfileManager& profiles;
    DMArchiveLocationList& archiveLocations;
    DMSearchFilterList& searchFilters;
};
