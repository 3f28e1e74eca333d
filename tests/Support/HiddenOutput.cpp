#include "Support/HiddenOutput.h"

#include "QorLogMgr/QorLogMgr.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <unistd.h>

namespace test {

namespace {

int terminal = -1;
int hidden = -1;
pid_t testProcess = 0;
off_t shownUntil = 0;

// Only calls that a signal handler may make.
void Show() {
    char buffer[4096];
    ssize_t count = 0;
    while ((count = pread(hidden, buffer, sizeof buffer, shownUntil)) > 0) {
        shownUntil += count;
        if (write(terminal, buffer, static_cast<std::size_t>(count)) < 0)
            return;
    }
}

void ShowAndDie(int signal) {
    if (getpid() == testProcess)
        Show();
    std::signal(signal, SIG_DFL);
    raise(signal);
}

} // namespace

HiddenOutput::HiddenOutput() {
    std::fflush(stdout);
    terminal = fcntl(STDOUT_FILENO, F_DUPFD_CLOEXEC, 0);
    hidden = open(".", O_TMPFILE | O_RDWR | O_APPEND | O_CLOEXEC, 0600);
    FILE* const results = fdopen(terminal, "w");
    if (hidden < 0 || !results || dup2(hidden, STDOUT_FILENO) < 0) {
        std::perror("The output of the tests cannot be kept apart");
        std::exit(1);
    }
    stdout = results; // where the test framework prints, while the log writes to the descriptor
    testProcess = getpid();
    for (const int fault : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT})
        std::signal(fault, ShowAndDie);
}

void HiddenOutput::OnTestStart(const testing::TestInfo&) {
    log_terminate_application(); // waits until all is written
    shownUntil = lseek(hidden, 0, SEEK_END);
}

void HiddenOutput::OnTestEnd(const testing::TestInfo& test) {
    if (!test.result()->Failed())
        return;
    log_terminate_application();
    std::fflush(stdout);
    Show();
}

} // namespace test
