#pragma once

#include "Platform/System/Types.h"

#include <vector>

// How the workstation does quality control.
struct DMQualityControlConfiguration {
    std::vector<DWORD> tags;          // the attributes that may be edited, in the order of the dialog
    DWORD inactivityDuration = 60000; // in milliseconds; after it the user is logged out
};

// The one that counts, for the user-interface thread.
inline DMQualityControlConfiguration& GetQualityControlConfiguration() {
    static DMQualityControlConfiguration configuration;
    return configuration;
}
