#pragma once

#include "LumedraDataModel/Settings/ListMemory.h"
#include "LumedraInfrastructure/Settings/DMRegistryRecord.h"
#include "LumedraInfrastructure/Settings/DMSetting.h"
#include "LumedraInfrastructure/Values/DMVectorManager.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

// Keeps the archive locations: read-only ones for the whole machine, the others for the user.
class DMArchiveLocationsSetting : public DMSetting {
public:
    using Locations = DMVectorManager<DMArchiveLocation>;

    // The memory belongs to the list.
    DMArchiveLocationsSetting(Locations& locations, ListMemory<DMArchiveLocation>& memory)
        : DMSetting("ArchiveLocations"), locations(locations), memory(memory) {}

    // But for whom they are: which one is the master is up to each user.
    static bool IsSame(const DMArchiveLocation& one, const DMArchiveLocation& other);

    // Adds what is stored, first the locations of the machine, which hide the user's of the same name. False when
    // nothing has ever been stored.
    bool Load() override;
    // False when the registry failed. Only administrators change the locations of the machine; for others they stay as
    // they were, and that is no failure. What other administrators have changed meanwhile stays, too.
    [[nodiscard]] bool Save() override;
    std::vector<std::string> GetNamesForMachine() const; // as stored by now
    // As another administrator has stored it meanwhile; null when none has added or changed it.
    std::unique_ptr<DMArchiveLocation> FindOthersChange(const std::string& name) const;
    // Whether there is such a change. Then it is taken in.
    bool TakeOthersChange(const std::string& name);

private:
    bool Load(bool perUser);
    int SaveForMachine();
    int SaveForUser();

    Locations& locations;
    ListMemory<DMArchiveLocation>& memory;
};
