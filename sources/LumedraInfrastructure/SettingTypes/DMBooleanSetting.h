#pragma once

#include "LumedraInfrastructure/Settings/DMValueSetting.h"

class DMBooleanSetting : public DMValueSetting<bool> {
public:
    using DMValueSetting::DMValueSetting;
};
