#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

// The files of a disc that has not been written yet. Their folder has the disc's layout.
class DiscSession {
public:
    static constexpr std::uintmax_t capacity = 723517440; // leaves room for the file system

    explicit DiscSession(std::int32_t number);

    // Those of this machine that wait for being written, from earlier runs of the program, too.
    static std::vector<std::int32_t> FindAll();

    std::int32_t GetNumber() const { return number; }
    const std::filesystem::path& GetFolder() const { return folder; } // the root of the disc
    std::filesystem::path GetDicomFolder() const { return folder / "DICOM"; }
    const std::filesystem::path& GetFile() const { return file; } // exists as long as the session does

    // Each file has records in the DICOMDIR and in the folders of the disc, too.
    static constexpr std::uintmax_t GetSizeOnDisc(std::uintmax_t fileSize) { return fileSize + 4096; }
    std::uintmax_t GetSize() const;                           // of all its files there
    bool CanHave(std::uintmax_t size) const;                  // where there are no images yet, but the viewer
    std::vector<std::filesystem::path> GetDicomFiles() const; // by name

    static std::filesystem::path GetFreePath(const std::filesystem::path& wanted);
    // Copies it to a folder of the disc. All of it is there then, or nothing.
    bool Add(const std::filesystem::path& source, const std::filesystem::path& target) const;

    // Whoever fills it notes whose images are on it. Goes with the session.
    std::filesystem::path GetNote() const { return folder.string() + ".note"; }

    // Whoever fills it keeps the images that it has before, and can go back to them until it is emptied.
    void KeepImages() const;
    void RestoreImages() const;

    void Empty() const; // for the next disc
    std::error_code Remove() const;

private:
    std::filesystem::path GetFormer() const { return folder.string() + ".old"; }

    std::int32_t number;
    std::filesystem::path folder;
    std::filesystem::path file;
};
