#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Of "(12,7,40)": 12, 7 and 40. None when there is no text, or a number is too large.
std::optional<std::vector<int>> ParseNumberList(std::string_view text);
