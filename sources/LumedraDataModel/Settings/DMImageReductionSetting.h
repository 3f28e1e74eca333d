#pragma once

#include "LumedraDataModel/Settings/DMImageReductionConfiguration.h"
#include "LumedraDataModel/Settings/DMRecordSetting.h"

// Keeps the user's choice of image reduction.
class DMImageReductionSetting : public DMRecordSetting {
public:
    explicit DMImageReductionSetting(DMImageReductionConfiguration& configuration)
        : DMRecordSetting("ImageReduction", true), configuration(configuration) {}

private:
    void ExchangeMembers(DMRegistryRecord& record) override;

    DMImageReductionConfiguration& configuration;
};
