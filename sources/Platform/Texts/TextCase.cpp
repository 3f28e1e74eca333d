#include "Platform/Texts/TextCase.h"

#include <QString>

#include <algorithm>

namespace {

// Most texts are plain English letters, which need no tables.
bool IsAscii(std::string_view text) {
    return std::ranges::all_of(text, [](char character) { return (character & 0x80) == 0; });
}

// Adds the difference to all letters from the first to the last.
std::string Shift(std::string text, char first, char last, int difference) {
    for (char& character : text)
        if (character >= first && character <= last)
            character = static_cast<char>(character + difference);
    return text;
}

} // namespace

std::string platform::ToUpper(std::string_view text) {
    if (IsAscii(text))
        return Shift(std::string(text), 'a', 'z', 'A' - 'a');
    return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())).toUpper().toStdString();
}

std::string platform::ToLower(std::string_view text) {
    if (IsAscii(text))
        return Shift(std::string(text), 'A', 'Z', 'a' - 'A');
    return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())).toLower().toStdString();
}
