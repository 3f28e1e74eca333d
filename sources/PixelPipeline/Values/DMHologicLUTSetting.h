#pragma once

#include "Platform/System/Types.h"

// How raw mammograms of one maker are made readable, for all users of the machine. They begin as on a fresh
// installation.
struct DMHologicLUTSetting {
    static DMHologicLUTSetting Read();
    [[nodiscard]] int Write() const; // 0, or why the registry refuses

    double level = 23;
    double contrast = 500;
    DWORD levelRangeMin = 0; // what may be chosen
    DWORD levelRangeMax = 0;
    DWORD contrastRangeMin = 0;
    DWORD contrastRangeMax = 0;
};
