#pragma once

#include "LumedraInfrastructure/Settings/DMValueSetting.h"
#include "Platform/Drawing/ColorsAndFonts.h"

class DMFontSetting : public DMValueSetting<LOGFONT> {
public:
    using DMValueSetting::DMValueSetting;
};
