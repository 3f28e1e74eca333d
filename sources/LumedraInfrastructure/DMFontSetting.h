#pragma once

#include "LumedraInfrastructure/DMValueSetting.h"
#include "Platform/Types.h"

class DMFontSetting : public DMValueSetting<LOGFONT> {
public:
    using DMValueSetting::DMValueSetting;
};
