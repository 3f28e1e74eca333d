#include "DicomDataModel/TempFile.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <random>
#include <unistd.h>

namespace {

std::filesystem::path TemporaryFolder() {
    if (const char* folder = std::getenv("TEMP"))
        return folder;
    std::error_code ignored;
    return std::filesystem::temp_directory_path(ignored);
}

} // namespace

std::optional<std::string> MakeTempFileName(std::string_view prefix, std::string_view extension) {
    const auto folder = TemporaryFolder();
    std::random_device random;
    for (int attempt = 0; attempt < 1000; ++attempt) {
        std::string name(prefix);
        name += std::to_string(random()) + std::to_string(random()) + '.';
        name += extension;
        const std::string path = folder / name;
        // Exclusive: a file or link that somebody else has put there is never written to.
        const int file = open(path.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, S_IRUSR | S_IWUSR);
        if (file >= 0) {
            close(file);
            return path;
        }
        if (errno != EEXIST)
            return std::nullopt;
    }
    return std::nullopt;
}
