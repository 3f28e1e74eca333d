#include "Platform/Windows/WindowHome.h"

#include "Platform/Windows/Monitors.h"

#include <QEvent>
#include <QWidget>

#include <chrono>
#include <utility>

namespace platform {

using namespace std::chrono_literals;

WindowHome::WindowHome(QWidget& window, const WindowPlacement& home)
    : QObject(&window), window(window), home(home), lastRest(home) {
    resting.setSingleShot(true);
    resting.setInterval(3s); // the desktop moves windows, too, some time before or after it tells of other monitors
    resting.callOnTimeout(this, &WindowHome::OnRest);
    window.installEventFilter(this);
}

const WindowPlacement& WindowHome::Get() {
    if (resting.isActive())
        OnRest();
    return home;
}

void WindowHome::PlaceWindow(bool isShown) {
    WindowPlacement placement = home;
    if (!MonitorFromRect(home.normalPosition, MonitorDefault::None)) {
        const auto primary = MonitorFromWindow(nullptr, MonitorDefault::Primary);
        placement = {SW_SHOWMAXIMIZED, primary ? primary->workArea : RECT{}};
        lastRest.reset();
    }
    if (!isShown || window.isMinimized())
        placement.showCommand = isShown ? SW_SHOWMINIMIZED : SW_HIDE;
    SetWindowPlacement(window, placement);
    resting.start();
}

bool WindowHome::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::Move || event->type() == QEvent::Resize || event->type() == QEvent::WindowStateChange)
        resting.start();
    return false;
}

void WindowHome::OnRest() {
    resting.stop();
    if (window.isMinimized() || !window.isVisible())
        return;
    const WindowPlacement present = GetWindowPlacement(window);
    if (const auto former = std::exchange(lastRest, present); former && former != present)
        home = present;
}

} // namespace platform
