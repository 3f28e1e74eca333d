#pragma once

#include "Platform/Commands/CommandTarget.h"

#include <QSize>

class DMLumedraFrameWnd;
class FrameBars;

// How much of a window there is around its views: nothing in full-screen mode, else with or without a title bar.
class FullScreenMode : public platform::CommandTarget {
public:
    FullScreenMode(DMLumedraFrameWnd& frame, FrameBars& bars) : frame(frame), bars(bars) {}

    bool IsOn() const { return isOn; }
    void Toggle();

private:
    const platform::CommandMap& GetCommandMap() const override;
    void OnUpdateNormalViewing(platform::CommandState& state);
    void OnTitleBar();
    void OnUpdateTitleBar(platform::CommandState& state);

    DMLumedraFrameWnd& frame;
    FrameBars& bars;
    bool isOn = false;
    bool statusBarWasVisible = false; // before
    bool titleBarShown = true;        // outside full-screen mode
    QSize sizeOfFrame;                // around the window, when the title bar is hidden
};
