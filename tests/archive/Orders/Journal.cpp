#include "archive/Orders/Journal.h"

#include "archive/Objects/PrivateAttributes.h"
#include "archive/Objects/Record.h"

#include <iostream>

namespace archive {

namespace {

std::string Escape(const std::string& text) {
    std::string escaped;
    for (const char c : text) {
        switch (c) {
        case '\t':
            escaped += "\\t";
            break;
        case '\n':
            escaped += "\\n";
            break;
        case '\r':
            escaped += "\\r";
            break;
        case '\\':
            escaped += "\\\\";
            break;
        default:
            escaped += c;
        }
    }
    return escaped;
}

std::string NameOf(const DcmTagKey& tag) {
    std::array<char, 9> name;
    std::snprintf(name.data(), name.size(), "%04X%04X", tag.getGroup(), tag.getElement());
    return name.data();
}

} // namespace

void Journal::Add(const std::string& kind, const Fields& fields) {
    auto line = kind;
    for (const auto& [name, value] : fields)
        line += '\t' + name + '=' + Escape(value);
    line += '\n';
    const std::lock_guard guard(lock);
    if (followed)
        std::cout << line << std::flush;
    lines.push_back(std::move(line));
    constexpr std::size_t mostLines = 100'000; // an archive may run for weeks
    if (lines.size() > mostLines)
        lines.pop_front();
}

std::string Journal::Text() const {
    const std::lock_guard guard(lock);
    std::string text;
    for (const auto& line : lines)
        text += line;
    return text;
}

void Journal::Clear() {
    const std::lock_guard guard(lock);
    lines.clear();
}

std::string FormatStatus(int status) {
    std::array<char, 8> text;
    std::snprintf(text.data(), text.size(), "0x%04X", static_cast<unsigned>(status) & 0xFFFFU);
    return text.data();
}

void AddAttributes(Journal::Fields& fields, const Record& record, const std::string& prefix) {
    for (const auto& [tag, value] : record.values)
        fields[prefix + NameOf(tag)] = tag == attribute::SecondParameter ? "(secret)" : value;
    for (const auto& [tag, items] : record.sequences)
        for (std::size_t i = 0; i < items.size(); ++i)
            AddAttributes(fields, items[i], prefix + NameOf(tag) + '.' + std::to_string(i) + '.');
}

} // namespace archive
