#pragma once

#include "LumedraDataModel/Settings/SharedListSetting.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

// Keeps the archive locations. Which one is the master is up to each user.
class DMArchiveLocationsSetting : public SharedListSetting<DMArchiveLocation> {
public:
    DMArchiveLocationsSetting(List& locations, Entries& lastSeen)
        : SharedListSetting("ArchiveLocations", locations, lastSeen) {}

private:
    Entries Read(bool perUser) const override;
    int Write(bool perUser, Entries locations) override;
};
