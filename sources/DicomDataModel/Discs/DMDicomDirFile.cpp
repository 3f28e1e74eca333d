#include "DicomDataModel/Discs/DMDicomDirFile.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/System/NativePath.h"

#include <thread>

using namespace std::chrono_literals;

namespace {

namespace fs = std::filesystem;

constexpr const char* directoryName = "DICOMDIR";

// As long as a drive has no disc, its folder is empty or missing.
bool HasFiles(const fs::path& folder) {
    std::error_code error;
    return !fs::is_empty(folder, error) && !error;
}

bool IsPlainName(const std::string& name) {
    return !name.empty() && name != "." && name != ".." && name.find('/') == std::string::npos;
}

// With all links followed; empty when there is none. Some discs name the version of their files, too.
fs::path FindRegularFile(const fs::path& folder, std::string_view fileId) {
    for (const char* const version : {"", ";1", ".;1"}) {
        std::error_code error;
        const fs::path file = fs::canonical(platform::NativePath((folder / fileId).string() + version), error);
        if (!error && fs::is_regular_file(file, error))
            return file;
    }
    return {};
}

// Copies of discs often have their DICOMDIR one folder down.
std::vector<fs::path> FindFoldersWithDirectory(const fs::path& medium) {
    if (!FindRegularFile(medium, directoryName).empty())
        return {medium};
    std::vector<fs::path> folders;
    std::error_code error;
    for (fs::directory_iterator entry(medium, error), end; !error && entry != end; entry.increment(error))
        if (!FindRegularFile(entry->path(), directoryName).empty())
            folders.push_back(entry->path());
    return folders;
}

} // namespace

DMDicomDirFile::DMDicomDirFile(std::string address, DicomService service, std::string aeTitle)
    : DMDicomConnection(std::move(address), service, std::move(aeTitle), DicomConnectionType::DicomDir, 0) {}

void DMDicomDirFile::Connect(const std::string&) {
    const std::lock_guard guard(dicomDirLock);
    state = State::InUse;
    if (!dicomDir || !HasMedia(dicomDir->GetIdentity())) {
        dicomDir = nullptr;
        try {
            dicomDir = LoadDicomDir();
        } catch (...) {
            state = State::Closed;
            throw;
        }
    }
}

std::shared_ptr<const DicomDirectory> DMDicomDirFile::LoadDicomDir() const {
    const fs::path file = FindFile(directoryName);
    if (file.empty() && FindFoldersWithDirectory(GetFolder()).size() > 1)
        throw DMException(DMDicomErrorCode::ARCHIVE_NOT_FOUND,
                          "There are several discs in " + GetFolder().string() + ". Enter the folder of one of them.");
    if (file.empty())
        throw DMException(DMDicomErrorCode::ARCHIVE_NOT_FOUND,
                          "DicomDir Media not found in " + (GetFolder() / directoryName).string());
    return std::make_shared<const DicomDirectory>(file);
}

// Ends the wait for a medium. All else ends soon by itself, and its result is not waited for.
void DMDicomDirFile::Cancel() {
    SetIdle();
}

void DMDicomDirFile::Close() {
    const std::lock_guard guard(dicomDirLock);
    dicomDir = nullptr;
}

// Nothing else will come of it: the next request opens the medium anew.
void DMDicomDirFile::Fail() {
    state = State::Closed;
}

bool DMDicomDirFile::TryReuse(const std::string& address, DicomService service, const std::string& aeTitle,
                              DicomConnectionType type, int, const std::string&) {
    const bool isSame = address == GetAddress() && service == GetServiceCode() && aeTitle == GetAeTitle() &&
                        type == GetConnectionType();
    if (!isSame || !(ChangeState(State::Idle, State::InUse) || GetState() == State::InUse))
        return false;
    Touch();
    return true;
}

DMDicomDirFile& DMDicomDirFile::From(DMDicomConnection& connection) {
    auto* medium = dynamic_cast<DMDicomDirFile*>(&connection);
    if (!medium)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Invalid DicomDir object");
    return *medium;
}

std::shared_ptr<const DicomDirectory> DMDicomDirFile::GetDicomDir() const {
    const std::lock_guard guard(dicomDirLock);
    if (!dicomDir)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Invalid DicomDir object;dicom dir null");
    return dicomDir;
}

bool DMDicomDirFile::ValidateMedia(bool checkUid) const {
    return HasMedia(checkUid ? GetDicomDir()->GetIdentity() : std::string());
}

void DMDicomDirFile::WaitForMedium() const {
    constexpr auto drivesNeed = 15s;
    const fs::path folder = GetFolder();
    const auto end = Clock::now() + drivesNeed;
    while (GetState() == State::InUse && !HasFiles(folder) && Clock::now() < end)
        std::this_thread::sleep_for(50ms);
}

bool DMDicomDirFile::HasMedia(const std::string& identity) const {
    LogTrace(LogLevel::Debug, GetAddress());
    WaitForMedium();
    const std::string present = DicomDirectory::Identify(FindFile(directoryName));
    return !present.empty() && (identity.empty() || present == identity);
}

fs::path DMDicomDirFile::GetFolder() const {
    const fs::path path = platform::NativePath(GetAddress());
    const fs::path folder = path.has_filename() ? path : path.parent_path();
    std::error_code ignored;
    const bool isFile = fs::is_regular_file(folder, ignored) ||
                        (folder.filename() == directoryName && !fs::exists(folder, ignored)); // on another medium
    return isFile ? folder.parent_path() : folder;
}

fs::path DMDicomDirFile::FindFile(std::string_view fileId) const {
    if (!std::ranges::all_of(SplitString(fileId, '\\'), IsPlainName))
        return {};
    std::error_code error;
    const fs::path medium = fs::canonical(GetFolder(), error);
    if (error)
        return {};
    const auto folders = FindFoldersWithDirectory(medium);
    const fs::path file = FindRegularFile(folders.size() == 1 ? folders.front() : medium, fileId);
    const bool isOnMedium = std::ranges::mismatch(medium, file).in1 == medium.end(); // links may lead away from it
    return isOnMedium ? file : fs::path();
}
