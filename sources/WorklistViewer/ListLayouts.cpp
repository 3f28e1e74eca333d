#include "WorklistViewer/ListLayouts.h"

#include "LumedraDataModel/Settings/NumberLists.h"

namespace {

std::string Join(const std::vector<int>& numbers, const char* separator) {
    std::string text = "(";
    for (std::size_t index = 0; index < numbers.size(); ++index)
        text += (index > 0 ? separator : "") + std::to_string(numbers[index]);
    return text + ")";
}

} // namespace

std::string PaneSizes::ToText() const {
    return Join({static_cast<int>(rowHeights.size()), static_cast<int>(columnWidths.size())}, ",") + " " +
           Join(rowHeights, ", ") + " " + Join(columnWidths, ", ");
}

std::optional<PaneSizes> PaneSizes::FromText(const std::string& text, int rows, int columns) {
    const auto numbers = text.find('-') == text.npos ? ParseNumberList(text) : std::nullopt;
    if (!numbers || static_cast<int>(numbers->size()) != 2 + rows + columns || numbers->at(0) != rows ||
        numbers->at(1) != columns)
        return std::nullopt;
    const auto firstWidth = numbers->begin() + 2 + rows;
    return PaneSizes{{numbers->begin() + 2, firstWidth}, {firstWidth, numbers->end()}};
}
