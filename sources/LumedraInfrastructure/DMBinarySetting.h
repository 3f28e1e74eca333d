#pragma once

#include "LumedraInfrastructure/DMValueSetting.h"
#include "Platform/Types.h"

#include <vector>

// A block of bytes. It is written, but never read back.
class DMBinarySetting : public DMValueSetting<std::vector<BYTE>> {
public:
    using DMValueSetting::DMValueSetting;
};
