#pragma once

#include "LumedraInfrastructure/Settings/DMValueSetting.h"

#include <string>

class DMStringSetting : public DMValueSetting<std::string> {
public:
    using DMValueSetting::DMValueSetting;
};
