#pragma once

#include <QObject>
#include <QTimer>

#include <functional>

class QScreen;

namespace platform {

// Tells when monitors have come, gone, or changed their places or sizes. That takes the desktop several steps, of which
// only the last counts. It is told also when all monitors are back by then: the desktop has moved windows meanwhile.
class MonitorWatch : public QObject {
public:
    explicit MonitorWatch(const std::function<void()>& onChange);

private:
    void Watch(const QScreen* screen);

    QTimer settling;
};

} // namespace platform
