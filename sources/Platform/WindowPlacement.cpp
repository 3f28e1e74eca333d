#include "Platform/WindowPlacement.h"

#include "Platform/Drawing.h"

#include <QWidget>

namespace platform {

namespace {

// The widths of the frame that the desktop draws around the window; 0 before it has been shown.
QMargins GetFrame(const QWidget& window) {
    const QRect outer = window.frameGeometry();
    const QRect inner = window.geometry();
    return {inner.left() - outer.left(), inner.top() - outer.top(), outer.right() - inner.right(),
            outer.bottom() - inner.bottom()};
}

} // namespace

void ShowWindow(QWidget& window, int showCommand) {
    switch (showCommand) {
    case SW_HIDE:
        return window.hide();
    case SW_SHOWMINIMIZED:
    case SW_MINIMIZE:
        return window.showMinimized();
    case SW_SHOWMAXIMIZED:
        return window.showMaximized();
    case SW_SHOW:
        return window.show();
    case SW_RESTORE:
        // A minimised window that was maximised before becomes maximised again.
        window.setWindowState(window.isMinimized() ? window.windowState() & ~Qt::WindowMinimized : Qt::WindowNoState);
        return window.show();
    default:
        return window.showNormal();
    }
}

WindowPlacement GetWindowPlacement(const QWidget& window) {
    const QRect normal = window.isMaximized() || window.isMinimized() || window.isFullScreen() ? window.normalGeometry()
                                                                                               : window.geometry();
    return {.showCommand = window.isMinimized()   ? SW_SHOWMINIMIZED
                           : window.isMaximized() ? SW_SHOWMAXIMIZED
                                                  : SW_SHOWNORMAL,
            .normalPosition = ToRect(normal.marginsAdded(GetFrame(window)))};
}

void SetWindowPlacement(QWidget& window, const WindowPlacement& placement) {
    window.setWindowState(Qt::WindowNoState);
    window.setGeometry(ToQRect(placement.normalPosition).marginsRemoved(GetFrame(window)));
    ShowWindow(window, placement.showCommand);
}

} // namespace platform
