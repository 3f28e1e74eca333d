#pragma once

#include "Platform/Windows/Monitors.h"

#include <initializer_list>
#include <utility>
#include <vector>

// While it lives, the workstation has these monitors, side by side from left to right. They are called "A", "B" and so
// on, each with a bar of 40 at its bottom; the first is the primary one.
class ReplacedMonitors {
public:
    ReplacedMonitors(std::initializer_list<SIZE> sizes, int bitsPerPixel = 32) {
        std::vector<platform::Monitor> monitors;
        LONG left = 0;
        for (const SIZE size : sizes) {
            monitors.push_back({.name = std::string(1, static_cast<char>('A' + monitors.size())),
                                .rect = {left, 0, left + size.cx, size.cy},
                                .workArea = {left, 0, left + size.cx, size.cy - 40},
                                .pixels = size,
                                .isPrimary = monitors.empty(),
                                .bitsPerPixel = bitsPerPixel,
                                .refreshRate = 60});
            left += size.cx;
        }
        previous = platform::SetMonitorSource([monitors] { return monitors; });
    }
    ~ReplacedMonitors() { platform::SetMonitorSource(std::move(previous)); }
    ReplacedMonitors(const ReplacedMonitors&) = delete;
    ReplacedMonitors& operator=(const ReplacedMonitors&) = delete;

private:
    platform::MonitorSource previous;
};
