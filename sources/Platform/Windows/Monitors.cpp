#include "Platform/Windows/Monitors.h"

#include "Platform/Drawing/Drawing.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

namespace platform {

namespace {

MonitorSource source;

Monitor Describe(const QScreen& screen) {
    const double scale = screen.devicePixelRatio();
    return {.name = screen.name().toStdString(),
            .rect = ToRect(screen.geometry()),
            .workArea = ToRect(screen.availableGeometry()),
            .pixels = {static_cast<LONG>(std::lround(screen.geometry().width() * scale)),
                       static_cast<LONG>(std::lround(screen.geometry().height() * scale))},
            .isPrimary = &screen == QGuiApplication::primaryScreen(),
            .bitsPerPixel = screen.depth(),
            .refreshRate = static_cast<int>(std::lround(screen.refreshRate()))};
}

std::vector<Monitor> GetDesktopMonitors() {
    std::vector<Monitor> monitors;
    for (const QScreen* screen : QGuiApplication::screens())
        monitors.push_back(Describe(*screen));
    std::ranges::sort(monitors, {}, &Monitor::name);
    return monitors;
}

// One that shows the same as an earlier monitor, such as a projector, has no place for windows of its own.
void RemoveMirrors(std::vector<Monitor>& monitors) {
    for (auto monitor = monitors.begin(); monitor != monitors.end();) {
        const auto original =
            std::find_if(monitors.begin(), monitor, [&](const Monitor& other) { return other.rect == monitor->rect; });
        if (original == monitor) {
            ++monitor;
        } else {
            original->isPrimary |= monitor->isPrimary;
            monitor = monitors.erase(monitor);
        }
    }
}

std::int64_t CommonArea(const RECT& a, const RECT& b) {
    const std::int64_t width = std::min(a.right, b.right) - std::max(a.left, b.left);
    const std::int64_t height = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
    return width > 0 && height > 0 ? width * height : 0;
}

// Squared.
std::int64_t Distance(const RECT& a, const RECT& b) {
    const std::int64_t x = std::max({0, a.left - b.right, b.left - a.right});
    const std::int64_t y = std::max({0, a.top - b.bottom, b.top - a.bottom});
    return x * x + y * y;
}

std::optional<Monitor> ChooseDefault(const std::vector<Monitor>& monitors, const RECT& rect, MonitorDefault otherwise) {
    if (monitors.empty() || otherwise == MonitorDefault::None)
        return std::nullopt;
    if (otherwise == MonitorDefault::Nearest)
        return *std::ranges::min_element(monitors, {},
                                         [&](const Monitor& monitor) { return Distance(monitor.rect, rect); });
    const auto primary = std::ranges::find_if(monitors, &Monitor::isPrimary);
    return primary == monitors.end() ? monitors.front() : *primary;
}

} // namespace

std::vector<Monitor> GetMonitors() {
    auto monitors = source ? source() : GetDesktopMonitors();
    RemoveMirrors(monitors);
    return monitors;
}

MonitorSource SetMonitorSource(MonitorSource newSource) {
    return std::exchange(source, std::move(newSource));
}

std::optional<Monitor> MonitorFromRect(const RECT& rect, MonitorDefault otherwise) {
    const auto monitors = GetMonitors();
    const auto shown = [&](const Monitor& monitor) { return CommonArea(monitor.rect, rect); };
    const auto largest = std::ranges::max_element(monitors, {}, shown);
    if (largest != monitors.end() && shown(*largest) > 0)
        return *largest;
    return ChooseDefault(monitors, rect, otherwise);
}

std::optional<Monitor> MonitorFromWindow(const QWidget* window, MonitorDefault otherwise) {
    if (!window)
        return ChooseDefault(GetMonitors(), {}, otherwise);
    const QRect area =
        window->isWindow() ? window->frameGeometry() : QRect(window->mapToGlobal(QPoint(0, 0)), window->size());
    return MonitorFromRect(ToRect(area), otherwise);
}

} // namespace platform
