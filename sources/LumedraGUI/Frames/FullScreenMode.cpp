#include "LumedraGUI/Frames/FullScreenMode.h"

#include "LumedraGUI/Frames/DMLumedraFrameWnd.h"
#include "LumedraGUI/Frames/FrameBars.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Windows/WindowPlacement.h"

#include <QMenuBar>
#include <QStatusBar>
#include <QWindow>

const platform::CommandMap& FullScreenMode::GetCommandMap() const {
    using Mode = FullScreenMode;
    static const platform::CommandMap map(CommandTarget::GetCommandMap(),
                                          {
                                              {command::FullScreen, &Mode::Toggle}, // also leaves it
                                              {command::NormalViewing, &Mode::Toggle, &Mode::OnUpdateNormalViewing},
                                              {command::ToggleTitleBar, &Mode::OnTitleBar, &Mode::OnUpdateTitleBar},
                                          });
    return map;
}

void FullScreenMode::Toggle() {
    if (!frame.isVisible())
        return;
    isOn = !isOn;
    if (isOn) {
        if (frame.AreToolBarsShown())
            frame.RememberToolBars();
        bars.controlBars.Remember();
        frame.HideToolBars();
        bars.controlBars.Hide();
        statusBarWasVisible = !frame.statusBar()->isHidden();
    } else {
        if (frame.AreToolBarsShown())
            frame.ShowToolBars();
        bars.controlBars.Show();
    }
    frame.statusBar()->setVisible(!isOn && statusBarWasVisible);
    frame.menuBar()->setVisible(!isOn);
    frame.setWindowState(frame.windowState().setFlag(Qt::WindowFullScreen, isOn));
    if (!isOn)
        platform::KeepFrameOnMonitor(frame);
}

void FullScreenMode::OnUpdateNormalViewing(platform::CommandState& state) {
    state.enabled = isOn;
}

void FullScreenMode::OnTitleBar() {
    titleBarShown = !titleBarShown;
    if (!titleBarShown)
        sizeOfFrame = frame.frameSize() - frame.size();
    // On the window as it stands: setWindowFlags would make a new one, somewhere else.
    frame.overrideWindowFlags(frame.windowFlags().setFlag(Qt::FramelessWindowHint, !titleBarShown));
    frame.windowHandle()->setFlags(frame.windowFlags());
    if (!frame.isMaximized()) // with its frame the window stays as large as it was
        frame.resize(titleBarShown ? frame.size() - sizeOfFrame : frame.size() + sizeOfFrame);
    if (titleBarShown)
        platform::KeepFrameOnMonitor(frame);
}

void FullScreenMode::OnUpdateTitleBar(platform::CommandState& state) {
    state.checked = titleBarShown;
    state.enabled = !isOn;
}
