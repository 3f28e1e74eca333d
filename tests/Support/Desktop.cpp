#include "Support/Desktop.h"

#include "Support/Sandbox.h"

#include <QPixmap>
#include <QWidget>

#include <cstdio>
#include <cstdlib>
#include <fstream>

namespace test {

namespace {

// The plug-in for screens in memory complains about each window that it cannot hand to a window manager.
void PrintMessage(QtMsgType, const QMessageLogContext&, const QString& text) {
    if (!text.startsWith("This plugin does not support"))
        std::fprintf(stderr, "%s\n", qPrintable(text));
}

} // namespace

void UseTestDesktop() {
    const auto file = SandboxFolder() / "monitors.json";
    std::ofstream(file) << R"({"screens": [
        {"name": "DISPLAY1", "x": 0, "y": 0, "width": 1600, "height": 1200},
        {"name": "DISPLAY2", "x": 1600, "y": 0, "width": 1280, "height": 1024}]})";
    setenv("QT_QPA_PLATFORM", ("offscreen:configfile=" + file.string()).c_str(), 0);
    qInstallMessageHandler(PrintMessage);
}

void SavePicture(QWidget& window, const std::string& name) {
    if (const char* folder = std::getenv("LUMEDRA_PICTURES"))
        window.grab().save(QString::fromStdString(std::string(folder) + "/" + name + ".png"));
}

} // namespace test
