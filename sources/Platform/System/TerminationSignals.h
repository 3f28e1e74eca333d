#pragma once

#include <QSocketNotifier>

#include <functional>

namespace platform {

// While it lives, the signals that ask the program to end, SIGTERM, SIGINT and SIGHUP, no longer end it at once: they
// call the handler from the message loop. There may be one such object.
class TerminationSignals {
public:
    explicit TerminationSignals(std::function<void()> handler);
    ~TerminationSignals();
    TerminationSignals(const TerminationSignals&) = delete;
    TerminationSignals& operator=(const TerminationSignals&) = delete;

private:
    const int event; // a file that can be read when a signal has come
    QSocketNotifier notifier;
};

} // namespace platform
