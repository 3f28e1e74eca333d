#pragma once

#include "LumedraInfrastructure/Settings/DMValueSetting.h"
#include "Platform/System/Types.h"

class DMFontSetting : public DMValueSetting<LOGFONT> {
public:
    using DMValueSetting::DMValueSetting;
};
