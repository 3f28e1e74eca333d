#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Lists as the settings of tool bars and keys have them: "3 (12,7,40)".

// Of "(12,7,40)": 12, 7 and 40. None when there is no text, or a number is too large.
std::optional<std::vector<int>> ParseNumberList(std::string_view text);

// Takes the count, and what stands between it and the list, off the text. None when there is no count above 0.
std::optional<int> ParseCountPrefix(std::string& text);
