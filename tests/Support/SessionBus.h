#pragma once

#include <QProcess>

namespace test {

// A session bus of our own. This process must not have asked for one before.
class SessionBus {
public:
    SessionBus() {
        daemon.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        daemon.waitForReadyRead();
        qputenv("DBUS_SESSION_BUS_ADDRESS", daemon.readLine().trimmed());
    }
    ~SessionBus() {
        daemon.terminate();
        daemon.waitForFinished();
    }

private:
    QProcess daemon;
};

} // namespace test
