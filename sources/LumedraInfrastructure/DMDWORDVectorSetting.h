#pragma once

#include "LumedraInfrastructure/DMValueSetting.h"
#include "Platform/Types.h"

#include <vector>

class DMDWORDVectorSetting : public DMValueSetting<std::vector<DWORD>> {
public:
    using DMValueSetting::DMValueSetting;
};
