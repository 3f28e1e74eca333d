#include "Platform/Commands/HandlerGuard.h"

#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Windows/UserInterfaceThread.h"

#include <QCoreApplication>

#include <set>

namespace platform {

namespace {

ExceptionReporter reporter;
std::exception_ptr fatalException;

// Shown from the message loop, not from within the handler that failed: it may have been painting. A fault that comes
// back with every paint or mouse move shows one box, not a hundred.
void ShowLater(const std::string& text) {
    static std::set<std::string> shown;
    if (!shown.insert(text).second)
        return;
    PostToUserInterfaceThread([text] {
        ShowMessageBox(text, MessageBoxIcon::Error);
        shown.erase(text);
    });
}

void EndProgram() {
    if (!fatalException)
        fatalException = std::current_exception();
    QCoreApplication::exit(-1);
}

} // namespace

ExceptionReporter SetExceptionReporter(ExceptionReporter newReporter) {
    return std::exchange(reporter, std::move(newReporter));
}

bool RunGuarded(const std::function<void()>& handler) {
    try {
        handler();
        return true;
    } catch (const std::exception& exception) {
        const auto text = reporter ? reporter(exception) : std::nullopt;
        if (!text)
            EndProgram();
        else if (!text->empty())
            ShowLater(*text);
    } catch (...) {
        EndProgram();
    }
    return false;
}

std::exception_ptr TakeFatalException() {
    return std::exchange(fatalException, nullptr);
}

} // namespace platform
