#pragma once

#include "LumedraInfrastructure/DMValueSetting.h"
#include "Platform/Types.h"

class DMRectSetting : public DMValueSetting<RECT> {
public:
    using DMValueSetting::DMValueSetting;
};
