#pragma once

#include <filesystem>
#include <string>
#include <vector>

// A folder with files for another program to read. They stay as long as that program runs, or any that it has started,
// even when this one ends before. Then they are deleted, and the folder too unless others have put something into it.
// For the user-interface thread.
class LentFolder {
public:
    // Makes it; the names are those of the files that will be written into it. Throws when it cannot be made.
    LentFolder(const std::filesystem::path& parent, const std::vector<std::string>& names);
    ~LentFolder();
    LentFolder(const LentFolder&) = delete;
    LentFolder& operator=(const LentFolder&) = delete;

    const std::filesystem::path& GetPath() const { return path; }
    bool LendTo(const std::string& program, const std::vector<std::string>& arguments); // false: it does not start

    // Deletes what no program needs any more, now and later. To be called when the program starts: the former one may
    // have left something.
    static void DeleteUnused();

private:
    std::filesystem::path path;
    int record; // an open file, which names the others. Whoever uses them has it open, and thereby locked.
};
