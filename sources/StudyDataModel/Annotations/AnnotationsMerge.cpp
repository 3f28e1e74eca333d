#include "StudyDataModel/Annotations/AnnotationsMerge.h"

#include "DicomDataModel/DicomStrings.h"
#include "LumedraInfrastructure/Numbers.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"

#include <algorithm>

namespace {

using Parser = DMAnnotationsOverlayParser;
using Pieces = std::vector<std::string_view>;
using Names = std::vector<std::string>;

constexpr std::size_t mostReaders = 20; // that a text names

bool IsAmong(std::string_view piece, const Pieces& pieces) {
    return std::ranges::find(pieces, piece) != pieces.end();
}

Names GetNames(std::string_view text) {
    Names names;
    for (const std::string_view record : Parser::SplitRecords(text))
        if (Parser::IsNameRecord(record))
            std::ranges::move(SplitString(record.substr(2), ' '), std::back_inserter(names));
    return names;
}

bool IsOfSameReader(std::string_view name, std::string_view other) {
    return name.substr(0, name.find('.')) == other.substr(0, other.find('.'));
}

int GetNumber(std::string_view name) {
    return LeadingInteger(name.substr(std::min(name.find('.'), name.size() - 1) + 1));
}

// A later change of the same reader has it in it.
bool HoldsChange(const Names& names, std::string_view change) {
    return std::ranges::any_of(
        names, [&](const auto& name) { return IsOfSameReader(name, change) && GetNumber(name) >= GetNumber(change); });
}

std::string MakeNameRecord(Names names, const std::string& newest) {
    std::erase_if(names, [&](const auto& name) { return IsOfSameReader(name, newest); });
    if (names.size() >= mostReaders)
        names.erase(names.begin(), names.end() - (mostReaders - 1));
    names.push_back(newest);
    std::string record = "~";
    for (const auto& name : names)
        record += " " + name;
    return record;
}

// The newest text of this reader that whoever has stored the present one has seen. None: he has not even seen the
// former one, and has overwritten it.
std::optional<std::string_view> FindSeenText(const AnnotationsMerge& merge, const Names& presentNames) {
    const auto seen = std::ranges::find_if(merge.changes.rbegin(), merge.changes.rend(),
                                           [&](const auto& change) { return HoldsChange(presentNames, change.name); });
    if (seen != merge.changes.rend())
        return seen->text;
    const Names formerNames = GetNames(merge.former);
    if (!presentNames.empty() && !formerNames.empty() && !HoldsChange(presentNames, formerNames.back()))
        return std::nullopt;
    return merge.former;
}

} // namespace

bool AnnotationsMerge::HaveSameAnnotations(std::string_view text, std::string_view other) {
    Pieces pieces = Parser::SplitAnnotations(text);
    Pieces others = Parser::SplitAnnotations(other);
    std::ranges::sort(pieces);
    std::ranges::sort(others);
    return pieces == others;
}

std::optional<std::string> AnnotationsMerge::operator()(std::string_view presentText) const {
    const Names names = GetNames(presentText);
    const Pieces present = Parser::SplitAnnotations(presentText);
    const Pieces written = Parser::SplitAnnotations(changes.back().text);
    const auto seenText = FindSeenText(*this, names);
    const Pieces seen = Parser::SplitAnnotations(seenText.value_or(""));
    const Pieces read = Parser::SplitAnnotations(known);
    const auto isDeletedHere = [&](auto piece) { return IsAmong(piece, read) && (!seenText || IsAmong(piece, seen)); };
    std::string merged;
    for (const std::string_view piece : written)
        if (!Parser::IsForeignRecord(piece) && (IsAmong(piece, present) || !IsAmong(piece, seen)))
            merged.append("\r\n").append(piece);
    for (const std::string_view piece : present)
        if (Parser::IsForeignRecord(piece) || (!IsAmong(piece, written) && !isDeletedHere(piece)))
            merged.append("\r\n").append(piece);
    if (HaveSameAnnotations(merged, presentText))
        return std::nullopt;
    return merged.empty() ? "" : "N" + merged + "\r\n" + MakeNameRecord(names, changes.back().name);
}
