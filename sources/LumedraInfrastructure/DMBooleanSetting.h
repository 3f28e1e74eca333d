#pragma once

#include "LumedraInfrastructure/DMValueSetting.h"

class DMBooleanSetting : public DMValueSetting<bool> {
public:
    using DMValueSetting::DMValueSetting;
};
