#include "Disctor/DiscWriter.h"

#include "Disctor/BuildSessionDicomDir.h"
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

const std::string volumeName = "LUMEDRA";

std::mutex lock;
std::stop_source stopSource;
std::string written;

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
    static std::string lastFolder;
    const auto getStart = [] {
        const std::lock_guard guard(lock);
        return lastFolder.empty() ? platform::DrivePath(QDir::homePath().toStdString()) : lastFolder;
    };
    const auto folder = platform::ShowFileDialog({.kind = platform::FileDialogKind::Folder,
                                                  .title = "There is no CD recorder. Folder for the image of the CD",
                                                  .start = getStart()});
    if (!folder)
        return std::nullopt;
    const std::lock_guard guard(lock);
    lastFolder = *folder;
    return platform::NativePath(*folder);
}

// What a patient ID holds comes from outside.
std::string GetImageName(std::string patientId) {
    std::erase_if(patientId, [](char letter) {
        return !(letter >= '0' && letter <= '9') && !(letter >= 'A' && letter <= 'Z') &&
               !(letter >= 'a' && letter <= 'z') && letter != '-';
    });
    return volumeName + (patientId.empty() ? "" : "-" + patientId.substr(0, 64));
}

void NoteWritten(const DiscListing& listing, const fs::path& image) {
    std::string patients;
    for (const auto& patient : listing.patients)
        patients += (patients.empty() ? "" : "; ") + patient;
    const int all = listing.images + listing.unlistedImages;
    const std::lock_guard guard(lock);
    written = "The CD of " + patients + " has been written" + (image.empty() ? "" : " to " + image.string()) + ".";
    if (listing.unlistedImages > 0)
        written += "\nOnly " + std::to_string(listing.images) + " of " + std::to_string(all) +
                   " images are listed. Viewers may not show the others.";
    else if (all > 0)
        written += all == 1 ? "\nIts image is listed." : "\nAll " + std::to_string(all) + " images are listed.";
}

// An empty file, which nobody else takes for his: several workstations may write into the folder at the same moment.
// Empty when none can be made there.
fs::path CreateImage(const fs::path& folder, const std::string& name, std::string& reason) {
    for (int number = 1;; ++number) {
        const std::string suffix = number > 1 ? "-" + std::to_string(number) : "";
        const fs::path image = folder / (name + suffix + ".iso");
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

bool WriteImage(const fs::path& folder, const DiscListing& listing, const fs::path& destination, std::string& reason) {
    const fs::path image = CreateImage(destination, GetImageName(listing.patientId), reason);
    if (image.empty())
        return false;
    if (Write(folder, "stdio:" + image.string(), reason)) {
        NoteWritten(listing, image);
        return true;
    }
    std::error_code ignored;
    fs::remove(image, ignored);
    return false;
}

} // namespace

bool WriteDisc(const fs::path& folder, const DiscListing& listing) {
    std::string reason;
    if (const std::string recorder = FindRecorder(); !recorder.empty()) {
        if (WaitForEmptyDisc(recorder) && Write(folder, recorder, reason)) {
            NoteWritten(listing, {});
            return true;
        }
    } else if (const auto destination = AskForFolder(); !destination) {
        ShowMessage(DiscMessage::NoRecorder);
        return false;
    } else if (WriteImage(folder, listing, *destination, reason)) {
        return true;
    }
    ShowMessage(DiscMessage::BurningFailed, reason);
    return false;
}

std::string DescribeWrittenDisc() {
    const std::lock_guard guard(lock);
    return written;
}

void StopWritingDisc() {
    const std::lock_guard guard(lock);
    stopSource.request_stop();
}
