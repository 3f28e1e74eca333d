#pragma once

#include "LumedraDataModel/Settings/DMRecordSetting.h"

class DMArchiveLocation;

// Keeps the server of modality work lists for the whole machine.
class DMMwlServerLocationSetting : public DMRecordSetting {
public:
    explicit DMMwlServerLocationSetting(DMArchiveLocation& location)
        : DMRecordSetting("MwlServerLocation", false), location(location) {}

private:
    void ExchangeMembers(DMRegistryRecord& record) override;

    DMArchiveLocation& location;
};
