#pragma once

#include "LumedraInfrastructure/Settings/DMValueSetting.h"

#include <string>
#include <vector>

class DMStringVectorSetting : public DMValueSetting<std::vector<std::string>> {
public:
    using DMValueSetting::DMValueSetting;
};
