#pragma once

#include "Platform/Drawing/Geometry.h"

class QWidget;

namespace platform {

// How to show a window, with the numbers that settings store.
inline constexpr int SW_HIDE = 0;
inline constexpr int SW_SHOWNORMAL = 1;
inline constexpr int SW_SHOWMINIMIZED = 2;
inline constexpr int SW_SHOWMAXIMIZED = 3;
inline constexpr int SW_SHOW = 5; // in its present size and place
inline constexpr int SW_MINIMIZE = 6;
inline constexpr int SW_RESTORE = 9; // in its size and place before it was minimised or maximised

void ShowWindow(QWidget& window, int showCommand);

struct WindowPlacement {
    int showCommand = SW_SHOWNORMAL;
    RECT normalPosition; // of the whole window with its frame, when it is neither

    bool operator==(const WindowPlacement&) const = default;
};

WindowPlacement GetWindowPlacement(const QWidget& window);
// Shows the window, or hides it with SW_HIDE. Its frame stays within the area: when none is given, the work area of its
// monitor.
void SetWindowPlacement(QWidget& window, const WindowPlacement& placement, const RECT& area = {});
// To be called when the window is about to get its frame back.
void KeepFrameOnMonitor(QWidget& window);

} // namespace platform
