#include "DicomDataModel/Discs/DiscFiles.h"

#include "Platform/System/NativePath.h"

#include <algorithm>

namespace fs = std::filesystem;

fs::path FindRegularFile(const fs::path& folder, std::string_view fileId) {
    std::error_code error;
    const fs::path disc = fs::canonical(folder, error);
    for (const char* const version : {"", ";1", ".;1"}) { // some discs name the version of their files, too
        const fs::path file = fs::canonical(platform::NativePath((folder / fileId).string() + version), error);
        const bool isInside = !disc.empty() && std::ranges::mismatch(disc, file).in1 == disc.end();
        if (!error && isInside && fs::is_regular_file(file, error))
            return file;
    }
    return {};
}

fs::path FindDirectoryFile(const fs::path& folder) {
    return FindRegularFile(folder, "DICOMDIR");
}

bool IsViewerOnDisc() {
    std::error_code error;
    return !FindDirectoryFile(fs::current_path(error)).empty();
}
