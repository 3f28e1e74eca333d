#include "Platform/Windows/MonitorWatch.h"

#include "Platform/Commands/HandlerGuard.h"

#include <QGuiApplication>
#include <QScreen>

#include <chrono>

namespace platform {

using namespace std::chrono_literals;

MonitorWatch::MonitorWatch(const std::function<void()>& onChange) {
    settling.setSingleShot(true);
    settling.setInterval(500ms);
    const auto wait = [this] { settling.start(); };
    connect(&settling, &QTimer::timeout, this, Guarded(onChange));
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

} // namespace platform
