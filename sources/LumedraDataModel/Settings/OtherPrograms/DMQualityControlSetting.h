#pragma once

#include "LumedraDataModel/Settings/DMRecordSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMQualityControlConfiguration.h"

// Keeps the options of quality control for the whole machine.
class DMQualityControlSetting : public DMRecordSetting {
public:
    explicit DMQualityControlSetting(DMQualityControlConfiguration& configuration)
        : DMRecordSetting("QualityControl", false), configuration(configuration) {}

    bool Load() override; // always true: what is not stored gets its default
    void SetDefaults() override;

private:
    void ExchangeMembers(DMRegistryRecord& record) override;

    DMQualityControlConfiguration& configuration;
};
