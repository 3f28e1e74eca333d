#include "Platform/Windows/MonitorWatch.h"

#include "Platform/Commands/HandlerGuard.h"

#include <QGuiApplication>
#include <QScreen>

#include <chrono>
#include <utility>

namespace platform {

using namespace std::chrono_literals;

MonitorWatch::MonitorWatch(std::function<void()> onChange) : onChange(std::move(onChange)) {
    settling.setSingleShot(true);
    settling.setInterval(500ms);
    const auto wait = [this] { settling.start(); };
    connect(&settling, &QTimer::timeout, this, Guarded([this] { OnSettled(); }));
    connect(qGuiApp, &QGuiApplication::screenRemoved, this, wait);
    connect(qGuiApp, &QGuiApplication::primaryScreenChanged, this, wait);
    connect(qGuiApp, &QGuiApplication::screenAdded, this, [=, this](const QScreen* screen) {
        Watch(screen);
        wait();
    });
    for (const QScreen* const screen : QGuiApplication::screens())
        Watch(screen);
}

void MonitorWatch::Watch(const QScreen* screen) {
    const auto wait = [this] { settling.start(); };
    connect(screen, &QScreen::geometryChanged, this, wait);
    connect(screen, &QScreen::availableGeometryChanged, this, wait);
}

void MonitorWatch::OnSettled() {
    auto present = GetMonitors();
    if (std::exchange(known, present) != present)
        onChange();
}

} // namespace platform
