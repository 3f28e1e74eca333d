#include "Platform/Windows/WindowPlacement.h"

#include "Platform/Drawing/Drawing.h"
#include "Platform/Windows/Monitors.h"

#include <QEvent>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <chrono>
#include <utility>

namespace platform {

namespace {

QRect MoveInto(const QRect& area, const QRect& rect) {
    QRect moved(rect.topLeft(), rect.size().boundedTo(area.size()));
    moved.moveLeft(std::clamp(moved.left(), area.left(), area.right() + 1 - moved.width()));
    moved.moveTop(std::clamp(moved.top(), area.top(), area.bottom() + 1 - moved.height()));
    return moved;
}

// The desktop puts its frame around a window some time after it is shown or has left full screen, and may give it
// another place then. Until that has settled, this moves the window, and shrinks it if need be, so that it lies within
// the area with its frame.
class FrameFitter : public QObject {
public:
    FrameFitter(QWidget& window, const QRect& area) : QObject(&window), window(window), givenArea(area) {
        window.installEventFilter(this);
    }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Paint && !std::exchange(isShown, true))
            QTimer::singleShot(settlingTime, this, [this] {
                Fit();
                deleteLater();
            });
        if (event->type() == QEvent::Paint || event->type() == QEvent::Move || event->type() == QEvent::Resize)
            QMetaObject::invokeMethod(
                this, [this] { Fit(); }, Qt::QueuedConnection);
        return false;
    }

    void Fit() {
        const auto monitor = MonitorFromWindow(&window, MonitorDefault::None);
        if (!monitor || (window.windowState() & ~Qt::WindowActive) != Qt::WindowNoState)
            return;
        const QRect inner = window.geometry();
        const QMargins frame = window.windowHandle()->frameMargins();
        const QRect area = (givenArea.isEmpty() ? ToQRect(monitor->workArea) : givenArea).marginsRemoved(frame);
        if (!area.isEmpty() && !area.contains(inner))
            window.setGeometry(MoveInto(area, inner));
    }

    static constexpr std::chrono::milliseconds settlingTime{500};
    QWidget& window;
    const QRect givenArea;
    bool isShown = false;
};

void FitFrame(QWidget& window, const QRect& area) {
    for (QObject* const child : QObjectList(window.children()))
        if (auto* const former = dynamic_cast<FrameFitter*>(child))
            delete former; // it would move the window back
    new FrameFitter(window, area);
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
    const bool isNormal = (window.windowState() & ~Qt::WindowActive) == Qt::WindowNoState;
    return {.showCommand = window.isMinimized()   ? SW_SHOWMINIMIZED
                           : window.isMaximized() ? SW_SHOWMAXIMIZED
                                                  : SW_SHOWNORMAL,
            .normalPosition = ToRect(isNormal ? window.geometry() : window.normalGeometry())};
}

void SetWindowPlacement(QWidget& window, const WindowPlacement& placement, const RECT& area) {
    // A maximised one fills the monitor that it lies on when it is shown.
    const auto monitor = MonitorFromRect(placement.normalPosition, MonitorDefault::Nearest);
    const QRect place = ToQRect(placement.normalPosition);
    window.setWindowState(Qt::WindowNoState);
    window.setGeometry(monitor ? MoveInto(ToQRect(monitor->workArea), place) : place);
    FitFrame(window, ToQRect(area));
    ShowWindow(window, placement.showCommand);
}

void KeepFrameOnMonitor(QWidget& window) {
    FitFrame(window, {});
}

} // namespace platform
