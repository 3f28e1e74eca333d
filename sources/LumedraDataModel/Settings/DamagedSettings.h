#pragma once

#include <functional>
#include <string>
#include <vector>

// Settings that could not be read when the program started: single lists, or the whole file. They never stop the start:
// what is stored is kept under another name, defaults take its place, and the user is told.
class DamagedSettings {
public:
    DamagedSettings();

    // Answers whether the list under the key could be loaded and holds something.
    bool Load(const std::string& key, const std::function<bool()>& load);
    bool IsAny() const { return !damagedFiles.empty() || !keptKeys.empty(); } // so far
    void TellUser() const;                                                    // does nothing when all was well

private:
    std::string damagedFiles; // what happened to them
    std::vector<std::string> keptKeys;
};
