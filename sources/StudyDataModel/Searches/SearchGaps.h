#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

// What a search for studies could not do: so others may be there than it has found, or some that do not match.
struct SearchGaps {
    static constexpr std::size_t mostStudies = 500; // that archives are asked for

    std::size_t limitOfArchive = 0;              // it has told only so many; 0: all that it was asked for
    bool isCutOff = false;                       // there were as many answers
    bool isOnlyOfNewest = false;                 // only so many studies were looked into
    std::vector<std::uint32_t> ignoredKeys = {}; // of the filter: the archive does not tell them

    std::string Describe() const; // for the user; empty when there are none
};
