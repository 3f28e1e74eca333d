#include "Disctor/DiscSession.h"

#include "Platform/System/NativePath.h"
#include "Platform/System/SystemNames.h"

#include <charconv>
#include <cstdio>
#include <fstream>

namespace {

namespace fs = std::filesystem;

constexpr const char* sessionExtension = ".cso";

std::string ToDigits(std::int32_t number) {
    char digits[16];
    std::snprintf(digits, sizeof digits, "%08d", number);
    return digits;
}

// Homes may be shared by several machines, and the user may fill discs at two of them.
fs::path GetMachineFolder() {
    return platform::NativePath("C:\\temp") / platform::GetComputerName();
}

std::uintmax_t AddUp(auto entries) {
    std::uintmax_t size = 0;
    for (const fs::directory_entry& entry : entries)
        if (entry.is_regular_file())
            size += DiscSession::GetSizeOnDisc(entry.file_size());
    return size;
}

} // namespace

DiscSession::DiscSession(std::int32_t number)
    : number(number), folder(GetMachineFolder() / ToDigits(number)), file(folder.string() + sessionExtension) {}

std::vector<std::int32_t> DiscSession::FindAll() {
    std::vector<std::int32_t> numbers;
    std::error_code error;
    for (const auto& entry : fs::directory_iterator(GetMachineFolder(), error)) {
        const std::string name = entry.path().stem().string();
        std::int32_t number = 0;
        const auto end = std::from_chars(name.data(), name.data() + name.size(), number).ptr;
        if (entry.path().extension() == sessionExtension && end == name.data() + name.size())
            numbers.push_back(number);
    }
    std::ranges::sort(numbers);
    return numbers;
}

std::uintmax_t DiscSession::GetSize() const {
    return AddUp(fs::recursive_directory_iterator(folder));
}

bool DiscSession::CanHave(std::uintmax_t size) const {
    return AddUp(fs::directory_iterator(folder)) + size <= capacity;
}

std::vector<fs::path> DiscSession::GetDicomFiles() const {
    std::vector<fs::path> files;
    std::error_code error;
    for (const auto& entry : fs::directory_iterator(GetDicomFolder(), error))
        files.push_back(entry.path());
    std::ranges::sort(files);
    return files;
}

fs::path DiscSession::GetFreePath(const fs::path& wanted) {
    fs::path path = wanted;
    for (int number = 1; fs::exists(path); ++number) {
        const std::string ending = std::to_string(number);
        const std::string stem = wanted.stem().string();
        const std::size_t room = std::max<std::size_t>(8, ending.size()) - ending.size(); // DICOM names have 8 letters
        path.replace_filename(stem.substr(0, room) + ending + wanted.extension().string());
    }
    return path;
}

bool DiscSession::AddAllOf(const DiscSession& other) const {
    constexpr auto all = fs::copy_options::recursive;
    std::error_code error;
    if (fs::copy(other.folder, folder, all | fs::copy_options::create_hard_links, error); error)
        fs::copy(other.folder, folder, all | fs::copy_options::skip_existing, error); // not every file system has links
    return !error;
}

void DiscSession::Empty() const {
    fs::remove(folder / "DICOMDIR");
    fs::remove_all(GetDicomFolder());
    fs::create_directory(GetDicomFolder());
}

// Whatever ends this on the way leaves an unfinished session, and not one that lacks images.
std::error_code DiscSession::Remove() const {
    std::error_code error;
    for (const fs::path& path : {GetNote(), folder, file})
        if (!error)
            fs::remove_all(path, error);
    return error;
}
