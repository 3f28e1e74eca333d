#include "Lumedra/DMLumedraApp.h"
#include "Platform/System/Memory.h"
#include "Platform/System/SingleInstance.h"

#include <cstdio>
#include <iostream>
#include <unistd.h>

namespace {

constexpr const char* usage =
    R"(Lumedra finds studies in DICOM archives and on discs and shows them on the monitors.

  lumedra           opens its window, or brings it to the front when it runs already
  lumedra LOCKED    shows no window before an information system unlocks it
  lumedra --help    shows this

Its manual opens with F1. "lumedra-settings --help" tells of settings without a dialog.
)";

// Where there is no display, Qt tells of its plugins and aborts.
void EndWithoutDisplay(QtMsgType type, const QMessageLogContext& context, const QString& text) {
    if (type == QtFatalMsg) {
        std::cerr << "Lumedra needs a display for its windows, and there is none that it may use.\n";
        std::_Exit(EXIT_FAILURE);
    }
    if (qstrncmp(context.category, "qt.qpa", 6) != 0)
        std::cerr << qPrintable(qFormatLogMessage(type, context, text)) << '\n';
}

} // namespace

int main(int argc, char** argv) {
    if (argc == 2 && std::string_view(argv[1]) == "--help") {
        std::cout << usage;
        return 0;
    }
    if (isatty(STDOUT_FILENO)) // nobody reads the log there, which has files of its own
        std::ignore = std::freopen("/dev/null", "w", stdout);
    platform::KeepLittleFreeMemory();
    platform::NameRuntimeFolder();
    // Only X11, which Wayland sessions have too, lets a program choose the monitor of a window.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "xcb");
    const auto usualHandler = qInstallMessageHandler(EndWithoutDisplay);
    platform::Application application(argc, argv);
    qInstallMessageHandler(usualHandler);
    DMLumedraApp lumedra(application);
    return lumedra.InitInstance() ? lumedra.Run() : 0;
}
