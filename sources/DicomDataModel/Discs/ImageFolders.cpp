#include "DicomDataModel/Discs/ImageFolders.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Discs/DicomDirectory.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/System/NativePath.h"
#include "Platform/Texts/TextCase.h"

#include <dcmtk/dcmdata/dcuid.h>

#include <algorithm>
#include <chrono>
#include <fstream>
#include <set>

namespace {

namespace fs = std::filesystem;

// The programs and texts of a disc have other extensions. Looking into each of them would take a drive long.
bool MayBeImage(const fs::path& file) {
    const std::string extension = platform::ToUpper(file.extension().string());
    return extension == ".DCM" || extension == ".IMA" ||
           std::ranges::none_of(extension, [](char letter) { return letter >= 'A' && letter <= 'Z'; });
}

bool IsDicomFile(const fs::path& file) {
    constexpr std::streamoff preamble = 128;
    char mark[4] = {};
    std::ifstream(file, std::ios::binary).seekg(preamble).read(mark, sizeof mark);
    return std::string_view(mark, sizeof mark) == "DICM";
}

// Empty when the file holds no image. Many discs have raw data and the like, too, which their directories leave out.
DicomDirectory::ImageKeys ReadImageKeys(const fs::path& file) {
    if (!IsDicomFile(file))
        return {};
    try {
        const DMDataset dataset(file.string());
        const auto read = [&](std::uint32_t tag) { return dataset.FindValue(tag).value_or(""); };
        if (!dcmIsImageStorageSOPClassUID(read(tag::SOPClassUID).c_str()))
            return {};
        return {read(tag::SOPInstanceUID), read(tag::SeriesInstanceUID), read(tag::StudyInstanceUID),
                read(tag::PatientID)};
    } catch (const DMException&) {
        return {};
    }
}

// The same for a file as for what a directory says about it: in capitals, and without a version.
std::string ToListedName(const fs::path& file) {
    std::string name = platform::ToUpper(file.string());
    std::ranges::replace(name, '\\', '/');
    for (const std::string_view ending : {";1", "."})
        if (name.ends_with(ending))
            name.erase(name.size() - ending.size());
    return name;
}

// What the directory of the shown disc lists; nothing without one.
class Listing {
public:
    Listing(const fs::path& disc, const DicomDirectory* directory) : directory(directory) {
        if (directory)
            for (const auto& record : directory->GetRecords())
                files.insert(ToListedName(disc / record.fileId));
    }

    bool HasFile(const fs::path& file) const { return files.contains(ToListedName(file)); }

    bool LacksImageOf(const fs::path& file) const {
        const DicomDirectory::ImageKeys image = ReadImageKeys(file);
        return !image.sopInstanceUid.empty() && !HasImage(image);
    }

    // Some discs have a second directory of the same images.
    bool LacksImagesOfDisc(const fs::path& folder) const {
        if (!directory)
            return true;
        try {
            const DicomDirectory other(FindDirectoryFile(folder));
            return std::ranges::any_of(other.GetRecords(), [&](const auto& record) {
                return record.level == level::Image && !HasImage(other.GetImageKeys(record));
            });
        } catch (const DMException&) {
            return true;
        }
    }

private:
    bool HasImage(const DicomDirectory::ImageKeys& image) const { return directory && directory->FindImage(image); }

    const DicomDirectory* directory;
    std::set<std::string> files;
};

// Such as a bin for what was deleted.
bool IsHidden(const fs::path& entry) {
    return entry.filename().string().starts_with('.') || entry.filename().string().starts_with('$');
}

struct Content {
    std::vector<fs::path> folders;
    bool isDisc = false;
    bool hasUnlistedImages = false; // as its first files tell that may be some
};

Content ReadFolder(const fs::path& folder, const Listing& listing) {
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
        else if (ToListedName(entry->path().filename()) == "DICOMDIR")
            content.isDisc = true;
        else if (!content.hasUnlistedImages && files < enough && entry->is_regular_file(ignored) &&
                 MayBeImage(*entry) && !listing.HasFile(*entry)) {
            ++files;
            content.hasUnlistedImages = listing.LacksImageOf(*entry);
        }
    }
    std::ranges::sort(content.folders);
    return content;
}

} // namespace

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

std::vector<fs::path> FindImageFolders(const fs::path& medium, const fs::path& shownDisc, const DicomDirectory* shown) {
    using Clock = std::chrono::steady_clock;
    constexpr std::size_t mostFolders = 500;    // it may be a whole disk
    constexpr std::chrono::seconds patience(3); // of who waits for the list of a slow drive
    const auto end = shown ? Clock::now() + patience : Clock::time_point::max();
    const Listing listing(shownDisc, shown);
    std::vector<fs::path> found, folders{medium};
    for (std::size_t index = 0; index < std::min(folders.size(), mostFolders) && Clock::now() < end; ++index) {
        const fs::path folder = folders[index];
        const Content content = ReadFolder(folder, listing);
        const bool isOtherDisc = content.isDisc && folder != shownDisc;
        if (isOtherDisc ? listing.LacksImagesOfDisc(folder) : content.hasUnlistedImages)
            found.push_back(folder);
        if (!isOtherDisc)
            folders.insert(folders.end(), content.folders.begin(), content.folders.end());
    }
    return found;
}
