#include "LumedraDataModel/Settings/NumberLists.h"

#include <charconv>

namespace {

constexpr const char* digits = "0123456789";

std::optional<int> ParseNumber(std::string_view text) {
    int number = 0;
    const auto result = std::from_chars(text.data(), text.data() + text.size(), number);
    return result.ec == std::errc() ? std::optional(number) : std::nullopt;
}

} // namespace

std::optional<std::vector<int>> ParseNumberList(std::string_view text) {
    if (text.empty())
        return std::nullopt;
    std::vector<int> numbers;
    for (;;) {
        const auto begin = text.find_first_of(digits);
        const auto end = text.find_first_of(",)");
        if (begin == text.npos || end == text.npos || begin > end)
            return numbers;
        const auto number = ParseNumber(text.substr(begin, end - begin));
        if (!number)
            return std::nullopt;
        numbers.push_back(*number);
        text.remove_prefix(end + 1);
    }
}
