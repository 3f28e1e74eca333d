#include "Platform/System/NativePath.h"

#include "Platform/Settings/RegistryStore.h"

#include <QStandardPaths>
#include <QString>

#include <algorithm>
#include <cctype>
#include <system_error>

namespace platform {

namespace {

namespace fs = std::filesystem;

constexpr std::string_view drivesKey = R"(Software\Velto Hamel Lumedra\Velto Hamel Lumedra\Drives)";

// Images and reports of patients pass through it, so it is closed to others.
fs::path DataFolder() {
    const auto parent = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation).toStdString();
    const auto folder = fs::path(parent) / "lumedra";
    std::error_code ignored;
    if (fs::create_directories(folder, ignored))
        fs::permissions(folder, fs::perms::owner_all, ignored);
    return folder;
}

fs::path FolderOf(char drive) {
    RegistryValue value;
    for (const auto root : {RegistryRoot::CurrentUser, RegistryRoot::LocalMachine}) {
        const int result = RegistryStore::Of(root).Read(drivesKey, std::string(1, drive), value);
        if (result == ERROR_SUCCESS && value.type == RegistryType::String && value.data.starts_with('/')) {
            const fs::path folder(value.data);
            return folder.has_filename() ? folder : folder.parent_path();
        }
    }
    switch (drive) {
    case 'C':
        return DataFolder();
    case 'D':
        return "/media/cdrom";
    case 'Z':
        return "/";
    default:
        return fs::path("/media") / std::string(1, drive);
    }
}

bool IsLetter(char character) {
    return std::isalpha(static_cast<unsigned char>(character)) != 0;
}

char ToUpper(char letter) {
    return static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
}

// The entry of the folder with this name in any case; a new one when there is none.
fs::path FindEntry(const fs::path& folder, const fs::path& name) {
    std::error_code error;
    if (fs::exists(folder / name, error))
        return folder / name;
    const auto wanted = QString::fromStdString(name.string());
    for (fs::directory_iterator entry(folder.empty() ? "." : folder, error), end; entry != end;
         entry.increment(error)) {
        const auto present = entry->path().filename();
        if (QString::fromStdString(present.string()).compare(wanted, Qt::CaseInsensitive) == 0)
            return folder / present;
    }
    return folder / name;
}

} // namespace

fs::path NativePath(std::string_view path) {
    fs::path native;
    if (path.size() >= 2 && path[1] == ':' && IsLetter(path[0])) {
        native = FolderOf(ToUpper(path[0]));
        path.remove_prefix(2);
        path.remove_prefix(std::min(path.find_first_not_of("\\/"), path.size()));
    }
    std::string rest(path);
    std::ranges::replace(rest, '\\', '/');

    std::error_code ignored;
    if (rest.empty())
        return native;
    if (fs::exists(native / rest, ignored))
        return native / rest;
    for (const auto& name : fs::path(rest))
        native = FindEntry(native, name);
    return native;
}

std::string DrivePath(const fs::path& path) {
    const auto wanted = path.lexically_normal();
    std::string drive;
    auto below = wanted.begin(); // the names that remain below the drive's folder
    std::ptrdiff_t longest = 0;
    for (char letter = 'A'; letter <= 'Z'; ++letter) {
        const auto folder = FolderOf(letter);
        const auto [end, rest] = std::ranges::mismatch(folder, wanted);
        const auto length = std::distance(folder.begin(), folder.end());
        if (end == folder.end() && length > longest) {
            longest = length;
            drive = std::string(1, letter) + ":\\";
            below = rest;
        }
    }
    std::string names;
    for (; below != wanted.end(); ++below)
        names += (names.empty() ? "" : "\\") + below->string();
    return drive + names;
}

} // namespace platform
