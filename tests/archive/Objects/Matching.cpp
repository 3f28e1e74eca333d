#include "archive/Objects/Matching.h"

#include <cmath>
#include <cstdlib>

namespace archive {

namespace {

std::vector<std::string_view> Split(std::string_view text, char separator) {
    std::vector<std::string_view> parts;
    for (auto end = text.find(separator); end != text.npos; end = text.find(separator)) {
        parts.push_back(text.substr(0, end));
        text.remove_prefix(end + 1);
    }
    parts.push_back(text);
    return parts;
}

bool IsUniversal(std::string_view pattern) {
    return pattern.find_first_not_of('*') == pattern.npos;
}

// Where the character after the one at this place begins: in UTF-8 it may take several bytes.
std::size_t NextCharacter(std::string_view text, std::size_t place) {
    do
        ++place;
    while (place < text.size() && (text[place] & 0xC0) == 0x80);
    return place;
}

bool MatchesWildcards(std::string_view pattern, std::string_view text) {
    std::size_t inPattern = 0;
    std::size_t inText = 0;
    std::size_t star = pattern.npos; // the last star met, and how much of the text it covers so far
    std::size_t covered = 0;
    while (inText < text.size()) {
        const char wanted = inPattern < pattern.size() ? pattern[inPattern] : '\0';
        if (wanted == '*') {
            star = inPattern++;
            covered = inText;
        } else if (wanted == '?') {
            ++inPattern;
            inText = NextCharacter(text, inText);
        } else if (wanted == text[inText]) {
            ++inPattern;
            ++inText;
        } else if (star != pattern.npos) {
            inPattern = star + 1;
            inText = ++covered;
        } else {
            return false;
        }
    }
    return IsUniversal(pattern.substr(inPattern));
}

// Names match whatever their case, and trailing empty parts do not count.
std::string FoldName(std::string_view name) {
    while (!name.empty() && (name.back() == '^' || name.back() == '=' || name.back() == ' '))
        name.remove_suffix(1);
    std::string folded(name);
    std::ranges::transform(folded, folded.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
    return folded;
}

bool MatchesName(std::string_view pattern, std::string_view name) {
    const auto folded = FoldName(pattern);
    // A name may be written in up to three scripts; each of them can be asked for alone.
    return MatchesWildcards(folded, FoldName(name)) || std::ranges::any_of(Split(name, '='), [&](auto script) {
               return MatchesWildcards(folded, FoldName(script));
           });
}

// A date or time may be given to any precision. Filled up to the full one, the text sorts as the time does.
std::string FillTime(std::string_view text, char filling) {
    std::string filled;
    for (const char c : text)
        if (c >= '0' && c <= '9')
            filled += c;
    constexpr std::size_t fullLength = 20; // YYYYMMDDHHMMSSFFFFFF
    filled.resize(std::max(filled.size(), fullLength), filling);
    return filled;
}

bool MatchesTime(std::string_view pattern, std::string_view value) {
    const auto dash = pattern.find('-');
    const auto first = pattern.substr(0, dash);
    const auto last = dash == pattern.npos ? first : pattern.substr(dash + 1);
    const auto time = FillTime(value, '0');
    return !value.empty() && (first.empty() || FillTime(first, '0') <= time) &&
           (last.empty() || time <= FillTime(last, '9'));
}

bool MatchesNumber(std::string_view pattern, std::string_view value) {
    return !value.empty() &&
           std::strtod(std::string(pattern).c_str(), nullptr) == std::strtod(std::string(value).c_str(), nullptr);
}

bool MatchesUid(std::string_view list, std::string_view value) {
    const auto uids = Split(list, '\\');
    return !value.empty() && std::ranges::find(uids, value) != uids.end();
}

using Rule = bool (*)(std::string_view pattern, std::string_view value);

Rule RuleOf(DcmEVR representation) {
    switch (representation) {
    case EVR_UI:
        return MatchesUid;
    case EVR_PN:
        return MatchesName;
    case EVR_DA:
    case EVR_TM:
    case EVR_DT:
        return MatchesTime;
    case EVR_DS:
    case EVR_IS:
    case EVR_US:
    case EVR_SS:
    case EVR_UL:
    case EVR_SL:
    case EVR_FL:
    case EVR_FD:
        return MatchesNumber;
    default:
        return MatchesWildcards;
    }
}

// Private creators only tell whose the other private attributes are.
bool IsPrivateCreator(const DcmTagKey& tag) {
    return tag.getGroup() % 2 == 1 && tag.getElement() < 0x1000;
}

bool MatchesKey(const DcmTagKey& tag, const std::string& pattern, const std::string& value) {
    const Rule matches = RuleOf(DcmTag(tag).getEVR());
    return matches(pattern, value) ||
           std::ranges::any_of(Split(value, '\\'), [&](auto single) { return matches(pattern, single); });
}

} // namespace

bool Matches(const Record& keys, const Record& record) {
    for (const auto& [tag, pattern] : keys.values)
        if (!IsPrivateCreator(tag) && !IsUniversal(pattern) && !MatchesKey(tag, pattern, record.Value(tag)))
            return false;
    for (const auto& [tag, items] : keys.sequences) {
        if (items.empty() || Matches(items[0], Record()))
            continue;
        const auto held = record.sequences.find(tag);
        if (held == record.sequences.end() ||
            std::ranges::none_of(held->second, [&](const Record& item) { return Matches(items[0], item); }))
            return false;
    }
    return true;
}

Record SelectKeys(const Record& keys, const Record& record) {
    Record answer;
    for (const auto& [tag, pattern] : keys.values)
        if (!IsPrivateCreator(tag))
            answer.values[tag] = record.Value(tag);
    for (const auto& [tag, items] : keys.sequences) {
        auto& selected = answer.sequences[tag];
        const auto held = record.sequences.find(tag);
        if (held == record.sequences.end())
            continue;
        for (const auto& item : held->second)
            if (items.empty())
                selected.push_back(item);
            else if (Matches(items[0], item))
                selected.push_back(SelectKeys(items[0], item));
    }
    return answer;
}

} // namespace archive
