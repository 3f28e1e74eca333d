#include "Platform/System/TerminationSignals.h"

#include <cerrno>
#include <csignal>
#include <sys/eventfd.h>
#include <unistd.h>

namespace platform {

namespace {

constexpr int endingSignals[] = {SIGTERM, SIGINT, SIGHUP};
volatile std::sig_atomic_t eventOfHandler = -1;

void OnSignal(int) {
    const int error = errno;
    eventfd_write(eventOfHandler, 1); // all that is allowed here
    errno = error;
}

// What nohup or a shell has told us to ignore stays ignored.
void SetDisposition(void (*disposition)(int)) {
    for (const int signal : endingSignals) {
        struct sigaction action {};
        sigaction(signal, nullptr, &action);
        if (action.sa_handler == SIG_IGN)
            continue;
        action = {};
        action.sa_handler = disposition;
        action.sa_flags = SA_RESTART;
        sigaction(signal, &action, nullptr);
    }
}

} // namespace

TerminationSignals::TerminationSignals(std::function<void()> handler)
    : event(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)), notifier(event, QSocketNotifier::Read) {
    QObject::connect(&notifier, &QSocketNotifier::activated, &notifier, [this, handler = std::move(handler)] {
        eventfd_t count = 0;
        eventfd_read(event, &count);
        handler();
    });
    eventOfHandler = event;
    SetDisposition(OnSignal);
}

TerminationSignals::~TerminationSignals() {
    SetDisposition(SIG_DFL);
    close(event);
}

} // namespace platform
