#include "LumedraGUI/Resources/StoredRecords.h"

#include <charconv>

namespace {

// Takes the number at the beginning off the text.
std::optional<unsigned> TakeNumber(std::string_view& text) {
    unsigned number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc())
        return {};
    text.remove_prefix(static_cast<std::size_t>(end - text.data()));
    return number;
}

bool TakeMark(char mark, std::string_view& text) {
    if (!text.starts_with(mark))
        return false;
    text.remove_prefix(1);
    return true;
}

std::optional<std::vector<unsigned>> TakeRecord(std::string_view& text, std::size_t size) {
    std::vector<unsigned> record;
    for (std::size_t index = 0; index < size; ++index) {
        const auto number = TakeMark(index == 0 ? '(' : ',', text) ? TakeNumber(text) : std::nullopt;
        if (!number)
            return {};
        record.push_back(*number);
    }
    return TakeMark(')', text) ? std::optional(record) : std::nullopt;
}

} // namespace

StoredRecords StoredRecords::Parse(std::string_view text, std::size_t numbersPerRecord) {
    StoredRecords result;
    result.count = TakeNumber(text);
    if (!result.count || !TakeMark(' ', text))
        return {};
    while (!text.empty()) {
        auto record = TakeRecord(text, numbersPerRecord);
        if (!record)
            return {result.count, {}};
        result.records.push_back(std::move(*record));
    }
    if (result.records.size() != *result.count)
        result.records.clear();
    return result;
}

std::string StoredRecords::Format(const std::vector<std::vector<unsigned>>& records) {
    std::string text = std::to_string(records.size()) + " ";
    for (const auto& record : records) {
        char mark = '(';
        for (const unsigned number : record)
            text += std::exchange(mark, ',') + std::to_string(number);
        text += ')';
    }
    return text;
}
