#pragma once

#include "Platform/Windows/Monitors.h"

#include <QObject>
#include <QTimer>

class QScreen;

namespace platform {

// Tells when a monitor has come, gone, or changed its place or size. That takes the desktop several steps, of which
// only the last counts.
class MonitorWatch : public QObject {
public:
    explicit MonitorWatch(std::function<void()> onChange);

private:
    void Watch(const QScreen* screen);
    void OnSettled();

    std::function<void()> onChange;
    std::vector<Monitor> known = GetMonitors();
    QTimer settling;
};

} // namespace platform
