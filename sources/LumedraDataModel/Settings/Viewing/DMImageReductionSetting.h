#pragma once

#include "LumedraDataModel/Settings/DMRecordSetting.h"
#include "LumedraDataModel/Settings/Viewing/DMImageReductionConfiguration.h"

// Keeps the user's choice of image reduction.
class DMImageReductionSetting : public DMRecordSetting {
public:
    explicit DMImageReductionSetting(DMImageReductionConfiguration& configuration)
        : DMRecordSetting("ImageReduction", true), configuration(configuration) {}

private:
    void ExchangeMembers(DMRegistryRecord& record) override;

    DMImageReductionConfiguration& configuration;
};
