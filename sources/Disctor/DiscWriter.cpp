#include "Disctor/DiscWriter.h"

#include "Disctor/Messages.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Settings/SingleSettings.h"
#include "Platform/Dialogs/FileDialog.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/System/NativePath.h"
#include "Platform/System/Process.h"

#include <QDir>
#include <QFile>

namespace {

namespace fs = std::filesystem;

constexpr const char* volumeName = "LUMEDRA";

std::mutex lock;
std::stop_source stopSource;
fs::path writtenImage;

std::stop_token GetNewStopToken() {
    const std::lock_guard guard(lock);
    stopSource = {};
    return stopSource.get_token();
}

// As the settings have it, or else the first one of the machine; empty when there is none.
std::string FindRecorder() {
    if (const std::string recorder = ReadText(Setting::DiscRecorder); !recorder.empty())
        return recorder;
    // A line for each: 0  -dev '/dev/sr0' rwrw-- :  'VENDOR' 'MODEL'
    std::string list;
    platform::RunProcess("xorriso", {"-devices"}, {.output = &list});
    const std::string beginning = "-dev '";
    const auto start = list.find(beginning);
    if (start == std::string::npos)
        return {};
    const auto address = start + beginning.size();
    return list.substr(address, list.find('\'', address) - address);
}

std::optional<fs::path> AskForFolder() {
    const auto folder = platform::ShowFileDialog({.kind = platform::FileDialogKind::Folder,
                                                  .title = "There is no CD recorder. Folder for the image of the CD",
                                                  .start = platform::DrivePath(QDir::homePath().toStdString())});
    return folder ? std::optional(platform::NativePath(*folder)) : std::nullopt;
}

void NoteWrittenImage(const fs::path& image) {
    const std::lock_guard guard(lock);
    writtenImage = image;
}

// An empty file, which nobody else takes for his: several workstations may write into the folder at the same moment.
// Empty when none can be made there.
fs::path CreateImage(const fs::path& folder, std::string& reason) {
    for (int number = 1;; ++number) {
        const std::string suffix = number > 1 ? "-" + std::to_string(number) : "";
        const fs::path image = folder / (volumeName + suffix + ".iso");
        QFile file(QString::fromStdString(image.string()));
        if (file.open(QIODevice::WriteOnly | QIODevice::NewOnly))
            return image;
        if (!fs::exists(fs::symlink_status(image))) {
            reason = "\n" + image.string() + "\n" + file.errorString().toStdString();
            return {};
        }
    }
}

// Nothing that a disc holds already is written over or added to.
bool HasEmptyDisc(const std::string& recorder) {
    std::string state;
    platform::RunProcess("xorriso", {"-outdev", recorder, "-toc"}, {.output = &state});
    return state.find("Media status : is blank") != std::string::npos;
}

bool WaitForEmptyDisc(const std::string& recorder) {
    while (!HasEmptyDisc(recorder))
        if (platform::ShowMessageBox({.text = "Please insert an empty CD into the recorder.",
                                      .buttons = platform::MessageBoxButtons::RetryCancel,
                                      .icon = platform::MessageBoxIcon::Information}) != platform::IDRETRY)
            return false;
    return true;
}

bool IsAboutFullMedium(const std::string& report) {
    return report.find("exceeds free space on media") != std::string::npos ||
           report.find("No space left on device") != std::string::npos;
}

bool Write(const fs::path& folder, const std::string& recorder, std::string& reason) {
    std::string report;
    const auto result =
        platform::RunProcess("xorriso",
                             {"-outdev", recorder, "-compliance", "iso_9660_level=1", "-joliet", "on", "-volid",
                              volumeName, "-map", folder.string(), "/",
                              // Everybody may read it, whoever has written it.
                              "-find", "/", "-exec", "mkisofs_r", "--", "-close", "on", "-commit_eject", "all"},
                             {.output = &report, .stop = GetNewStopToken()});
    if (result != 0)
        LogTrace(LogLevel::Error, report);
    if (result != 0 && IsAboutFullMedium(report))
        reason = "\nThere is not enough room for it.";
    return result == 0;
}

bool WriteImage(const fs::path& folder, const fs::path& destination, std::string& reason) {
    const fs::path image = CreateImage(destination, reason);
    if (image.empty())
        return false;
    if (Write(folder, "stdio:" + image.string(), reason)) {
        NoteWrittenImage(image);
        return true;
    }
    std::error_code ignored;
    fs::remove(image, ignored);
    return false;
}

} // namespace

bool WriteDisc(const fs::path& folder) {
    std::string reason;
    NoteWrittenImage({});
    if (const std::string recorder = FindRecorder(); !recorder.empty()) {
        if (WaitForEmptyDisc(recorder) && Write(folder, recorder, reason))
            return true;
    } else if (const auto destination = AskForFolder(); !destination) {
        ShowMessage(DiscMessage::NoRecorder);
        return false;
    } else if (WriteImage(folder, *destination, reason)) {
        return true;
    }
    ShowMessage(DiscMessage::BurningFailed, reason);
    return false;
}

fs::path GetWrittenImage() {
    const std::lock_guard guard(lock);
    return writtenImage;
}

void StopWritingDisc() {
    const std::lock_guard guard(lock);
    stopSource.request_stop();
}
