#pragma once

#include "LumedraInfrastructure/Settings/DMValueSetting.h"
#include "LumedraInfrastructure/Values/Numbers.h"

// A number that is stored as text, such as 0.250000.
class DMFloatSetting : public DMValueSetting<float> {
public:
    using DMValueSetting::DMValueSetting;

    std::string GetText() const { return FormatNumber(GetValue()); }
    void SetText(std::string_view text) { SetValue(static_cast<float>(LeadingNumber(text))); }
};
