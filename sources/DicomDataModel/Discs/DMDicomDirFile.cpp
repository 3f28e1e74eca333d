#include "DicomDataModel/Discs/DMDicomDirFile.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/Discs/DiscFiles.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/System/NativePath.h"

#include <thread>

using namespace std::chrono_literals;

namespace {

namespace fs = std::filesystem;

// As long as a drive has no disc, its folder is empty or missing.
bool HasFiles(const fs::path& folder) {
    std::error_code error;
    return !fs::is_empty(folder, error) && !error;
}

bool IsPlainName(const std::string& name) {
    return !name.empty() && name != "." && name != ".." && name.find('/') == std::string::npos;
}

// A link may lead away from the medium.
bool IsRealFolder(const fs::directory_entry& entry) {
    std::error_code ignored;
    return fs::is_directory(entry.symlink_status(ignored));
}

// Copies of discs often have their DICOMDIR in a folder.
fs::path FindOnlyDisc(const fs::path& medium) {
    std::vector<std::string> names;
    std::error_code error;
    for (fs::directory_iterator entry(medium, error), end; !error && entry != end; entry.increment(error))
        if (IsRealFolder(*entry) && !FindDirectoryFile(*entry).empty())
            names.push_back(entry->path().filename().string());
    if (names.empty())
        throw DMException(DMDicomErrorCode::ARCHIVE_NOT_FOUND,
                          "DicomDir Media not found in " + (medium / "DICOMDIR").string());
    if (names.size() == 1)
        return medium / names.front();
    std::ranges::sort(names);
    std::string list;
    for (const std::string& name : names)
        list += "\n" + name;
    throw DMException(DMDicomErrorCode::ARCHIVE_NOT_FOUND,
                      "There are several discs in " + medium.string() + ". Enter the folder of one of them:" + list);
}

} // namespace

DMDicomDirFile::DMDicomDirFile(std::string address, DicomService service, std::string aeTitle)
    : DMDicomConnection(std::move(address), service, std::move(aeTitle), DicomConnectionType::DicomDir, 0) {}

void DMDicomDirFile::Connect(const std::string&) {
    const std::lock_guard guard(discLock);
    state = State::InUse;
    if (!disc || !IsPresent(*disc)) {
        disc = nullptr;
        try {
            disc = LoadDisc();
        } catch (...) {
            state = State::Closed;
            throw;
        }
    }
}

std::shared_ptr<const DMDicomDirFile::Disc> DMDicomDirFile::LoadDisc() const {
    std::error_code error;
    const fs::path medium = fs::absolute(GetFolder(), error);
    const fs::path folder = FindDirectoryFile(medium).empty() ? FindOnlyDisc(medium) : medium;
    return std::make_shared<const Disc>(folder, std::make_shared<const DicomDirectory>(FindDirectoryFile(folder)));
}

// Ends the wait for a medium. All else ends soon by itself, and its result is not waited for.
void DMDicomDirFile::Cancel() {
    SetIdle();
}

void DMDicomDirFile::Close() {
    const std::lock_guard guard(discLock);
    disc = nullptr;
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

std::shared_ptr<const DMDicomDirFile::Disc> DMDicomDirFile::GetDisc() const {
    const std::lock_guard guard(discLock);
    if (!disc)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Invalid DicomDir object;dicom dir null");
    return disc;
}

std::shared_ptr<const DicomDirectory> DMDicomDirFile::GetDicomDir() const {
    return GetDisc()->directory;
}

bool DMDicomDirFile::ValidateMedia() const {
    return IsPresent(*GetDisc());
}

void DMDicomDirFile::WaitForMedium() const {
    constexpr auto drivesNeed = 15s;
    const fs::path folder = GetFolder();
    const auto end = Clock::now() + drivesNeed;
    while (GetState() == State::InUse && !HasFiles(folder) && Clock::now() < end)
        std::this_thread::sleep_for(50ms);
}

bool DMDicomDirFile::IsPresent(const Disc& wanted) const {
    LogTrace(LogLevel::Debug, GetAddress());
    WaitForMedium();
    const std::string present = DicomDirectory::Identify(FindDirectoryFile(wanted.folder));
    return !present.empty() && present == wanted.directory->GetIdentity();
}

fs::path DMDicomDirFile::GetFolder() const {
    const fs::path path = platform::NativePath(GetAddress());
    const fs::path folder = path.has_filename() ? path : path.parent_path();
    std::error_code ignored;
    const bool isFile = fs::is_regular_file(folder, ignored) ||
                        (folder.filename() == "DICOMDIR" && !fs::exists(folder, ignored)); // on another medium
    return isFile ? folder.parent_path() : folder;
}

fs::path DMDicomDirFile::FindFile(std::string_view fileId) const {
    const bool isPlain = std::ranges::all_of(SplitString(fileId, '\\'), IsPlainName);
    return isPlain ? FindRegularFile(GetDisc()->folder, fileId) : fs::path();
}
