#pragma once

#include "LumedraInfrastructure/Settings/DMValueSetting.h"
#include "Platform/Drawing/Geometry.h"

class DMRectSetting : public DMValueSetting<RECT> {
public:
    using DMValueSetting::DMValueSetting;
};
