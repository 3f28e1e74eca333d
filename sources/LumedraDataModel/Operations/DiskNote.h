#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

// Work that must not end unnoticed, such as a change that the archive has not got yet, is noted on disk before it
// begins. The note stays until Done: however the program ends, the next session on this machine finds what was cut off.
// Only the user can read it.
class DiskNote {
public:
    using Fields = std::map<std::string, std::string>;

    // Notes of one subject are found together. The work goes on without one when there is no room for it.
    DiskNote(const std::string& subject, Fields fields);
    bool Keep(); // tries again what had no room; false when there still is none

    const Fields& GetFields() const { return fields; }
    const std::string& Get(const std::string& field) const; // throws when there is none
    std::string GetTime() const;                            // when it was written, as "2024-05-17 16:20"
    void Done() const;

    // Those that earlier sessions have left, the oldest first. They stay as well until they are done. The user is told
    // of those that belong to somebody else.
    static std::vector<DiskNote> FindLeft(const std::string& subject);
    // Shows one field of each to the user below an introduction. They are done when he has read them.
    static void TellLeft(const std::string& subject, const std::string& introduction, const std::string& field);

private:
    explicit DiskNote(std::filesystem::path file) : file(std::move(file)) {}
    void Write();
    bool Read();

    std::filesystem::path file;
    Fields fields;
    bool isWritten = false;
};
