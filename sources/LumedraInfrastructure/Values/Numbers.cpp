#include "LumedraInfrastructure/Values/Numbers.h"

#include <array>
#include <charconv>

namespace {

template <class Number>
Number Parse(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n\f\v"), text.size()));
    if (text.starts_with('+'))
        text.remove_prefix(1);
    Number value{};
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

} // namespace

std::string FormatNumber(double value, int decimals) {
    // The largest double has 309 digits before the point.
    std::string text(static_cast<std::size_t>(320 + decimals), '\0');
    const auto result =
        std::to_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed, decimals);
    text.resize(static_cast<std::size_t>(result.ptr - text.data()));
    return text;
}

std::string FormatExactly(double value) {
    std::array<char, 330> text; // the smallest doubles need most
    const auto result = std::to_chars(text.begin(), text.end(), value, std::chars_format::fixed);
    return {text.begin(), result.ptr};
}

double LeadingNumber(std::string_view text) {
    return Parse<double>(text);
}

int LeadingInteger(std::string_view text) {
    return Parse<int>(text);
}
