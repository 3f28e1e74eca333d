#pragma once

#include "LumedraInfrastructure/Settings/DMValueSetting.h"
#include "Platform/System/Types.h"

class DMDWORDSetting : public DMValueSetting<DWORD> {
public:
    using DMValueSetting::DMValueSetting;

    using DMValueSetting::GetValue;
    DWORD& GetValue() { return value; }
};
