#pragma once

#include <functional>
#include <string>
#include <vector>

// Lists of settings that could not be read when the program started. They never stop the start: what is stored is kept
// under another name, defaults take its place, and the user is told.
class DamagedSettings {
public:
    // Answers whether the list under the key could be loaded and holds something.
    bool Load(const std::string& key, const std::function<bool()>& load);
    void TellUser() const; // does nothing when all was well

private:
    std::vector<std::string> keptKeys;
};
