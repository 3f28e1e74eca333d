#include "Lumedra/DMLumedraApp.h"
#include "Platform/System/Memory.h"

int main(int argc, char** argv) {
    platform::KeepLittleFreeMemory();
    // Only X11, which Wayland sessions have too, lets a program choose the monitor of a window.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "xcb");
    platform::Application application(argc, argv);
    DMLumedraApp lumedra(application);
    return lumedra.InitInstance() ? lumedra.Run() : 0;
}
