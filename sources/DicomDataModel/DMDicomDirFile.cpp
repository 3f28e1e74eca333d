#include "DicomDataModel/DMDicomDirFile.h"

#include "DicomDataModel/DMDicomErrorCode.h"
#include "DicomDataModel/DicomStrings.h"
#include "LumedraInfrastructure/Log.h"
#include "Platform/NativePath.h"

#include <fstream>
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

} // namespace

DMDicomDirFile::DMDicomDirFile(std::string address, DicomService service, std::string aeTitle)
    : DMDicomConnection(std::move(address), service, std::move(aeTitle), DicomConnectionType::DicomDir, 0) {}

void DMDicomDirFile::Connect(const std::string&) {
    const std::lock_guard guard(dicomDirLock);
    state = State::InUse;
    if (!dicomDir || !HasMedia(dicomDir->GetMediaUid())) {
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
    if (file.empty())
        throw DMException(DMDicomErrorCode::ARCHIVE_NOT_FOUND,
                          "DicomDir Media not found in " + GetAddress() + directoryName);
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
    return HasMedia(checkUid ? GetDicomDir()->GetMediaUid() : std::string());
}

void DMDicomDirFile::WaitForMedium() const {
    constexpr auto drivesNeed = 15s;
    const fs::path folder = platform::NativePath(GetAddress());
    const auto end = Clock::now() + drivesNeed;
    while (GetState() == State::InUse && !HasFiles(folder) && Clock::now() < end)
        std::this_thread::sleep_for(50ms);
}

bool DMDicomDirFile::HasMedia(const std::string& uid) const {
    LogTrace(LogLevel::Debug, GetAddress());
    WaitForMedium();
    std::ifstream file(FindFile(directoryName), std::ios::binary);
    std::string beginning(1000, '\0'); // the UID stands in the meta header
    file.read(beginning.data(), std::ssize(beginning));
    return file.gcount() > 0 && beginning.find(uid) != std::string::npos;
}

fs::path DMDicomDirFile::FindFile(std::string_view fileId) const {
    if (!std::ranges::all_of(SplitString(fileId, '\\'), IsPlainName))
        return {};
    std::error_code error;
    const fs::path folder = fs::canonical(platform::NativePath(GetAddress()), error);
    if (error)
        return {};
    const fs::path file = fs::canonical(platform::NativePath((folder / fileId).string()), error);
    const bool isOnMedium = std::ranges::mismatch(folder, file).in1 == folder.end(); // links may lead away from it
    return !error && isOnMedium && fs::is_regular_file(file, error) ? file : fs::path();
}
