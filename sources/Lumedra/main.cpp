#include "Lumedra/DMLumedraApp.h"
#include "Platform/System/Memory.h"

#include <iostream>

namespace {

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
    platform::KeepLittleFreeMemory();
    // Only X11, which Wayland sessions have too, lets a program choose the monitor of a window.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "xcb");
    const auto usualHandler = qInstallMessageHandler(EndWithoutDisplay);
    platform::Application application(argc, argv);
    qInstallMessageHandler(usualHandler);
    DMLumedraApp lumedra(application);
    return lumedra.InitInstance() ? lumedra.Run() : 0;
}
