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

    // Files may be shared with another session: each new one gets a path of its own.
    static std::filesystem::path GetFreePath(const std::filesystem::path& wanted);
    bool AddAllOf(const DiscSession& other) const;

    // Whoever has filled it notes whose images are on it. Without a note it is unfinished.
    std::filesystem::path GetNote() const { return folder.string() + ".note"; }

    void Empty() const; // for the next disc, which has the viewer, too
    std::error_code Remove() const;

private:
    std::int32_t number;
    std::filesystem::path folder;
    std::filesystem::path file;
};
