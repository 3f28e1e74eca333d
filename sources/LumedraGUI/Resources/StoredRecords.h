#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Settings hold the buttons of tool bars, and the keys, as "2 (37102,3,0,0)(0,6,1,0)": how many there are, then the
// numbers of each.
struct StoredRecords {
    std::optional<std::size_t> count;
    std::vector<std::vector<unsigned>> records; // empty when they are not as many as the count says

    static StoredRecords Parse(std::string_view text, std::size_t numbersPerRecord);
    static std::string Format(const std::vector<std::vector<unsigned>>& records);
};
