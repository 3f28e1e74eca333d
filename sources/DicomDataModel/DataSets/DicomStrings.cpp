#include "DicomDataModel/DataSets/DicomStrings.h"

#include <charconv>
#include <cmath>
#include <set>

std::string_view WithoutTrailingSpaces(std::string_view text) {
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

std::vector<std::string> SplitString(std::string_view text, char separator) {
    std::vector<std::string> parts;
    for (std::size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + 1))
        parts.emplace_back(text.substr(0, end));
    parts.emplace_back(text);
    return parts;
}

std::string UniteValues(std::string_view values, std::string_view others) {
    std::set<std::string> all;
    for (const std::string_view text : {values, others})
        for (const std::string& value : SplitString(text, '\\'))
            if (const auto first = value.find_first_not_of(' '); first != value.npos)
                all.emplace(WithoutTrailingSpaces(std::string_view(value).substr(first)));
    std::string united;
    for (const std::string& value : all)
        united += (united.empty() ? "" : "\\") + value;
    return united;
}

std::optional<std::string> GetValueComponent(std::string_view text, unsigned index) {
    for (; index > 0; --index) {
        const auto separator = text.find('\\');
        if (separator == text.npos)
            return std::nullopt;
        text.remove_prefix(separator + 1);
    }
    return std::string(text.substr(0, text.find('\\')));
}

std::optional<double> ParseNumber(std::string_view text) {
    text = WithoutTrailingSpaces(text);
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    if (text.starts_with('+'))
        text.remove_prefix(1);
    double number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(number))
        return std::nullopt;
    return number;
}

std::optional<std::vector<double>> ParseNumbers(std::string_view text) {
    std::vector<double> numbers;
    for (const auto& component : SplitString(text, '\\')) {
        const auto number = ParseNumber(component);
        if (!number)
            return std::nullopt;
        numbers.push_back(*number);
    }
    return numbers;
}
