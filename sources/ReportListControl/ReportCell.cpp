#include "ReportListControl/ReportCell.h"

#include "LumedraInfrastructure/Errors/DMException.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <span>

namespace {

constexpr std::string_view onlyText = "(-1,-1,-1,-1"; // begins cells without image, check mark and colour

// Takes a text of this length off the rest; less when the rest is shorter.
std::optional<std::string_view> TakeText(std::string_view& rest, int length) {
    if (length < 0)
        return std::nullopt;
    const auto text = rest.substr(0, length);
    rest.remove_prefix(text.size());
    return text;
}

// Takes the first piece off the row, without its separator.
std::optional<ReportCell> TakeCell(std::string_view& rest) {
    std::array<int, 6> numbers{-1, -1, -1, -1};
    std::size_t known = 0;
    if (rest.starts_with(onlyText)) { // nearly all cells: saves most of the reading
        known = 4;
        rest.remove_prefix(onlyText.size());
    }
    for (int& number : std::span(numbers).subspan(known)) {
        if (rest.empty())
            return std::nullopt;
        const auto [end, error] = std::from_chars(rest.data() + 1, rest.data() + rest.size(), number);
        if (error != std::errc())
            return std::nullopt;
        rest.remove_prefix(end - rest.data());
    }
    if (!rest.starts_with(')'))
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "subitem doesn't have closing parenthesis\n");
    rest.remove_prefix(1);
    ReportCell cell{numbers[0], numbers[1], numbers[2], numbers[3], {}, {}};
    cell.text = TakeText(rest, numbers[4]);
    cell.sortText = TakeText(rest, numbers[5]);
    return cell;
}

} // namespace

std::string ReportCell::Format(char separator) const {
    std::string piece;
    AppendTo(piece, separator);
    return piece;
}

void ReportCell::AppendTo(std::string& row, char separator) const {
    const auto append = [&row](char mark, int number) {
        std::array<char, 12> digits;
        row += mark;
        row.append(digits.data(), std::to_chars(digits.data(), digits.data() + digits.size(), number).ptr);
    };
    const auto length = [](const auto& content) { return content ? static_cast<int>(content->size()) : -1; };
    if (image == -1 && overlayImage == -1 && check == -1 && textColour == -1) {
        row += onlyText;
    } else {
        append('(', image);
        for (const int number : {overlayImage, check, textColour})
            append(',', number);
    }
    append(',', length(text));
    append(',', length(sortText));
    row += ')';
    row += text.value_or(std::string_view());
    row += sortText.value_or(std::string_view());
    row += separator;
}

std::optional<ReportPiece> FindPiece(std::string_view row, int index) {
    std::string_view rest = row;
    for (;; --index) {
        const auto begin = row.size() - rest.size();
        const auto cell = TakeCell(rest);
        if (!cell)
            return std::nullopt;
        rest.remove_prefix(std::min<std::size_t>(rest.size(), 1)); // the separator
        if (index <= 0)
            return ReportPiece{begin, row.size() - rest.size(), *cell};
    }
}
