#pragma once

#include "LumedraInfrastructure/Settings/DMComplexSetting.h"

// The settings of the objects in a list, in their order.
class DMVectorSetting : public DMSetting {
public:
    using DMSetting::DMSetting;

    DMVectorManager<DMComplexSetting> elements;
};
