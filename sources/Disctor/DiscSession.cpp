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

void MakeFolders(const fs::path& folder) {
    fs::create_directories(folder / "DICOM");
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

bool DiscSession::Add(const fs::path& source, const fs::path& target) const {
    const fs::path copy = folder.string() + ".new"; // beside the disc, where half a file does no harm
    std::error_code error;
    fs::copy_file(source, copy, fs::copy_options::overwrite_existing, error);
    if (!error)
        fs::rename(copy, GetFreePath(target / source.filename()), error);
    if (!error)
        return true;
    std::error_code ignored;
    fs::remove(copy, ignored);
    return false;
}

void DiscSession::KeepImages() const {
    fs::remove_all(GetFormer());
    fs::create_directory(GetFormer());
    for (const fs::path& file : GetDicomFiles()) {
        const fs::path kept = GetFormer() / file.filename();
        std::error_code error;
        if (fs::create_hard_link(file, kept, error); error) // not every file system has them
            fs::copy_file(file, kept);
    }
}

void DiscSession::RestoreImages() const {
    std::error_code ignored;
    fs::remove_all(GetDicomFolder(), ignored);
    fs::rename(GetFormer(), GetDicomFolder(), ignored);
}

// What has been written disappears at once, so that none of it can go on another disc.
void DiscSession::Empty() const {
    fs::remove_all(GetFormer());
    fs::rename(folder, GetFormer());
    MakeFolders(folder);
    fs::remove_all(GetFormer());
}

std::error_code DiscSession::Remove() const {
    std::error_code error;
    if (fs::remove(file, error); !error)
        fs::remove_all(folder, error);
    std::error_code ignored;
    fs::remove(GetNote(), ignored);
    for (const char* const unfinished : {".new", ".old"}) // when the program was killed
        fs::remove_all(folder.string() + unfinished, ignored);
    return error;
}
