#include "ReportListControl/ReportLayout.h"

#include <algorithm>
#include <charconv>
#include <string_view>

namespace {

constexpr int widest = 32767;

// Reads numbers that each have one other character before them.
class NumberReader {
public:
    explicit NumberReader(std::string_view text) : rest(text) {}

    std::optional<int> Read() {
        if (rest.empty())
            return std::nullopt;
        int number = 0;
        const auto [end, error] = std::from_chars(rest.data() + 1, rest.data() + rest.size(), number);
        if (error != std::errc())
            return std::nullopt;
        rest.remove_prefix(end - rest.data());
        return number;
    }
    // As many numbers as are asked for, each below the limit; else none.
    std::vector<int> Read(int count, int limit) {
        std::vector<int> numbers;
        while (static_cast<int>(numbers.size()) < count) {
            const auto number = Read();
            if (!number || *number < 0 || *number >= limit)
                return {};
            numbers.push_back(*number);
        }
        return numbers;
    }
    void Skip() { rest.remove_prefix(std::min<std::size_t>(rest.size(), 1)); }

private:
    std::string_view rest;
};

bool HasDuplicates(std::vector<int> numbers) {
    std::ranges::sort(numbers);
    return std::ranges::adjacent_find(numbers) != numbers.end();
}

} // namespace

std::string ReportLayout::ToText() const {
    std::string text = "(" + std::to_string(widths.size()) + "," + std::to_string(shown.size()) + ")";
    for (const int width : widths)
        text += " " + std::to_string(width);
    for (const int definition : shown)
        text += " " + std::to_string(definition);
    if (sort)
        text += " (" + std::to_string(sort->position) + "," + (sort->ascending ? "1)" : "0)");
    return text;
}

std::optional<ReportLayout> ReportLayout::FromText(const std::string& text, int definitions) {
    NumberReader reader(text);
    const auto widthCount = reader.Read();
    const auto shownCount = reader.Read();
    if (widthCount != definitions || !shownCount || *shownCount < 1 || *shownCount > definitions)
        return std::nullopt;
    reader.Skip(); // the parenthesis
    ReportLayout layout;
    layout.widths = reader.Read(definitions, widest + 1);
    layout.shown = reader.Read(*shownCount, definitions);
    if (layout.widths.empty() || layout.shown.empty() || HasDuplicates(layout.shown))
        return std::nullopt;

    reader.Skip(); // the blank before the sort part
    const auto position = reader.Read();
    const auto direction = reader.Read();
    if (position && direction && *position >= -1 && *position < *shownCount)
        layout.sort = Sort{*position, *direction != 0};
    return layout;
}
