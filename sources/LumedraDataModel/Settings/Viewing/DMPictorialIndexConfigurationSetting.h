#pragma once

#include "LumedraDataModel/Settings/DMRecordSetting.h"

class DMPictorialIndexConfiguration;

// Keeps the user's choice of series that show all their thumbnails.
class DMPictorialIndexConfigurationSetting : public DMRecordSetting {
public:
    explicit DMPictorialIndexConfigurationSetting(DMPictorialIndexConfiguration& configuration)
        : DMRecordSetting("PictorialIndexConfiguration", true), configuration(configuration) {}

private:
    void ExchangeMembers(DMRegistryRecord& record) override;

    DMPictorialIndexConfiguration& configuration;
};
