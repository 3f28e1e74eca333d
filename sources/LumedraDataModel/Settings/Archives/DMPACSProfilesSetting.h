#pragma once

#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolder.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraInfrastructure/Settings/DMSetting.h"

class DMArchiveLocation;
class DMRegistryRecord;
class DMSearchFilter;

// Keeps the user's PACS profiles and which one is selected. Profiles name their location, search filter and folder, so
// these lists are loaded first.
class DMPACSProfilesSetting : public DMSetting {
public:
    DMPACSProfilesSetting(DMPACSProfileManager& manager, const DMVectorManager<DMPACSProfileFolder>& folders,
                          const DMVectorManager<DMArchiveLocation>& locations,
                          const DMVectorManager<DMSearchFilter>& searchFilters)
        : DMSetting("PACSProfiles"),
          manager(manager),
          folders(folders),
          locations(locations),
          searchFilters(searchFilters) {}

    // Adds what is stored, also to the folders; a profile whose folder is gone gets into the first one. Selection
    // filters are not stored: all profiles select the most recent study. False when there is no profile then.
    bool Load() override;
    [[nodiscard]] bool Save() override; // with the selection

    // Selects the stored profile or, when there is none of its name, the first.
    void LoadSelection();
    bool SaveSelection() const; // the default profile is not stored

private:
    void LoadProfile(DMRegistryRecord& record);

    DMPACSProfileManager& manager;
    const DMVectorManager<DMPACSProfileFolder>& folders;
    const DMVectorManager<DMArchiveLocation>& locations;
    const DMVectorManager<DMSearchFilter>& searchFilters;
};
