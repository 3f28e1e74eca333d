#pragma once

#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <string>

inline constexpr const char* programVersion = "2.0.1.15";

// "Version 2.0.1.15"
inline std::string GetVersionLine() {
    return platform::LoadString(text::Version) + " " + programVersion;
}
