#pragma once

#include "LumedraInfrastructure/DMValueSetting.h"
#include "Platform/Types.h"

class DMDWORDSetting : public DMValueSetting<DWORD> {
public:
    using DMValueSetting::DMValueSetting;

    using DMValueSetting::GetValue;
    DWORD& GetValue() { return value; }
};
