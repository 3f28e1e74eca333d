#include "Disctor/DiscWriter.h"

#include "Disctor/BuildSessionDicomDir.h"
#include "Disctor/DiscSession.h"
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
std::string lastDisc; // what became of it

std::stop_token GetNewStopToken() {
    const std::lock_guard guard(lock);
    stopSource = {};
    return stopSource.get_token();
}

void Note(const std::string& text) {
    const std::lock_guard guard(lock);
    lastDisc = text;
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
    std::string text =
        "The CD of " + patients + " has been written" + (image.empty() ? "" : " to " + image.string()) + ".";
    if (listing.unlistedImages > 0)
        text += "\nOnly " + std::to_string(listing.images) + " of " + std::to_string(all) +
                " images are listed. Viewers may not show the others.";
    else if (all > 0)
        text += all == 1 ? "\nIts image is listed." : "\nAll " + std::to_string(all) + " images are listed.";
    Note(text);
}

// An empty file, which nobody else takes for his: several workstations may write into the folder at the same moment.
// Empty when none can be made there.
fs::path CreateImage(const fs::path& folder, const std::string& name) {
    for (int number = 1;; ++number) {
        const std::string suffix = number > 1 ? "-" + std::to_string(number) : "";
        const fs::path image = folder / (name + suffix + ".iso");
        QFile file(QString::fromStdString(image.string()));
        if (file.open(QIODevice::WriteOnly | QIODevice::NewOnly))
            return image;
        if (!fs::exists(fs::symlink_status(image))) {
            Note("\n" + image.string() + "\n" + file.errorString().toStdString());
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

bool Write(const fs::path& folder, const std::string& recorder) {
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
        Note("\nThere is not enough room for it.");
    return result == 0;
}

bool WriteImage(const fs::path& folder, const DiscListing& listing, const fs::path& destination) {
    const fs::path image = CreateImage(destination, GetImageName(listing.patientId));
    if (image.empty())
        return false;
    if (Write(folder, "stdio:" + image.string())) {
        NoteWritten(listing, image);
        return true;
    }
    std::error_code ignored;
    fs::remove(image, ignored);
    return false;
}

} // namespace

bool WriteDisc(const DiscSession& session) {
    const fs::path& folder = session.GetFolder();
    const auto listing = BuildSessionDicomDir(session.GetDicomFolder(), folder);
    if (!listing) {
        Note("\nCopy failed, file DICOMDIR not copied");
        return false;
    }
    if (const std::string recorder = FindRecorder(); !recorder.empty()) {
        if (!WaitForEmptyDisc(recorder) || !Write(folder, recorder))
            return false;
        NoteWritten(*listing, {});
        return true;
    }
    const auto destination = AskForFolder();
    if (!destination)
        Note("\nNo recorder present!");
    return destination && WriteImage(folder, *listing, *destination);
}

std::string DescribeLastDisc() {
    const std::lock_guard guard(lock);
    return std::exchange(lastDisc, {});
}

void StopWritingDisc() {
    const std::lock_guard guard(lock);
    stopSource.request_stop();
}
