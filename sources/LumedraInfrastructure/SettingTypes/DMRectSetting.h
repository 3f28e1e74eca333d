#pragma once

#include "LumedraInfrastructure/Settings/DMValueSetting.h"
#include "Platform/System/Types.h"

class DMRectSetting : public DMValueSetting<RECT> {
public:
    using DMValueSetting::DMValueSetting;
};
