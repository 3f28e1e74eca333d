#pragma once

#include "Platform/Drawing/Geometry.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

class QWidget;

namespace platform {

// A monitor of the desktop. Places are in the units in which windows are placed.
struct Monitor {
    std::string name; // of the connection, "DP-1": the same at every start. It identifies the monitor.
    RECT rect;
    RECT workArea; // without the desktop's own bars
    SIZE pixels;   // of the screen
    bool isPrimary = false;
    int bitsPerPixel = 0;
    int refreshRate = 0; // per second

    bool operator==(const Monitor&) const = default;
};

// In the order of their names, which does not change when another monitor becomes the primary one. Of those that show
// the same there is only the first.
std::vector<Monitor> GetMonitors();

// Stands in for the desktop's monitors. Null brings them back. Returns the source that was in place.
using MonitorSource = std::function<std::vector<Monitor>()>;
MonitorSource SetMonitorSource(MonitorSource source);

// What to answer for places that lie on no monitor.
enum class MonitorDefault { None, Primary, Nearest };

// The monitor that shows the largest part.
std::optional<Monitor> MonitorFromRect(const RECT& rect, MonitorDefault otherwise);
// A missing window lies on no monitor.
std::optional<Monitor> MonitorFromWindow(const QWidget* window, MonitorDefault otherwise);

} // namespace platform
