#pragma once

#include <string>

// How images are drawn on a monitor, and what puts them on the screen.
struct DMMonitorSettingInfo {
    std::string name;       // of the monitor
    bool draw8Bits = false; // in gray scale; only without DirectDraw
    bool drawColorOverlays = false;
    bool useDirectDraw = true; // or, where there is none, what comes closest to it
    bool useFast = false;      // the high-speed output; only without DirectDraw

    bool operator==(const DMMonitorSettingInfo&) const = default;
};
