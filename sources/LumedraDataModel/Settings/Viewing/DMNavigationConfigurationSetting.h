#pragma once

#include "LumedraDataModel/Settings/DMRecordSetting.h"

class DMNavigationConfiguration;

// Keeps how the user steps through images.
class DMNavigationConfigurationSetting : public DMRecordSetting {
public:
    explicit DMNavigationConfigurationSetting(DMNavigationConfiguration& configuration)
        : DMRecordSetting("NavigationConfiguration", true), configuration(configuration) {}

private:
    void ExchangeMembers(DMRegistryRecord& record) override;

    DMNavigationConfiguration& configuration;
};
