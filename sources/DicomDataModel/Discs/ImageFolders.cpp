#include "DicomDataModel/Discs/ImageFolders.h"

#include "Platform/System/NativePath.h"
#include "Platform/Texts/TextCase.h"

#include <algorithm>
#include <fstream>

namespace {

namespace fs = std::filesystem;

// The programs and texts of a disc have other extensions. Looking into each of them would take a drive long.
bool MayBeImage(const fs::path& file) {
    const std::string extension = platform::ToUpper(file.extension().string());
    return extension == ".DCM" || extension == ".IMA" ||
           std::ranges::none_of(extension, [](char letter) { return letter >= 'A' && letter <= 'Z'; });
}

bool IsImage(const fs::path& file) {
    constexpr std::streamoff preamble = 128;
    char mark[4] = {};
    std::ifstream(file, std::ios::binary).seekg(preamble).read(mark, sizeof mark);
    return std::string_view(mark, sizeof mark) == "DICM";
}

// Such as a bin for what was deleted.
bool IsHidden(const fs::path& entry) {
    return entry.filename().string().starts_with('.') || entry.filename().string().starts_with('$');
}

struct Content {
    std::vector<fs::path> folders;
    bool hasImages = false; // as its first files tell that may be some
};

Content ReadFolder(const fs::path& folder) {
    constexpr int enough = 10;
    Content content;
    int files = 0;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        std::error_code ignored;
        if (IsHidden(*entry) || entry->is_symlink(ignored))
            continue;
        if (entry->is_directory(ignored))
            content.folders.push_back(*entry);
        else if (!content.hasImages && files < enough && entry->is_regular_file(ignored) && MayBeImage(*entry)) {
            ++files;
            content.hasImages = IsImage(*entry);
        }
    }
    std::ranges::sort(content.folders);
    return content;
}

} // namespace

fs::path FindRegularFile(const fs::path& folder, std::string_view fileId) {
    for (const char* const version : {"", ";1", ".;1"}) { // some discs name the version of their files, too
        std::error_code error;
        const fs::path file = fs::canonical(platform::NativePath((folder / fileId).string() + version), error);
        const bool isInside = !folder.empty() && std::ranges::mismatch(folder, file).in1 == folder.end();
        if (!error && isInside && fs::is_regular_file(file, error))
            return file;
    }
    return {};
}

fs::path FindDirectoryFile(const fs::path& folder) {
    return FindRegularFile(folder, "DICOMDIR");
}

std::vector<fs::path> FindImageFolders(const fs::path& medium, const std::set<std::string>& knownNames) {
    constexpr std::size_t mostFolders = 500; // it may be a whole disk
    const Content top = ReadFolder(medium);
    std::vector<fs::path> found, folders = top.folders;
    if (top.hasImages && FindDirectoryFile(medium).empty())
        found.push_back(medium);
    std::erase_if(folders, [&](const fs::path& folder) {
        return knownNames.contains(platform::ToUpper(folder.filename().string()));
    });
    for (std::size_t index = 0; index < std::min(folders.size(), mostFolders); ++index) {
        const fs::path folder = folders[index];
        const Content content = ReadFolder(folder);
        if (content.hasImages || !FindDirectoryFile(folder).empty())
            found.push_back(folder);
        else
            folders.insert(folders.end(), content.folders.begin(), content.folders.end());
    }
    return found;
}
