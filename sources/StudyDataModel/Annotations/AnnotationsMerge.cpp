#include "StudyDataModel/Annotations/AnnotationsMerge.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"

#include <algorithm>
#include <ranges>

namespace {

using Parser = DMAnnotationsOverlayParser;
using Names = std::vector<std::string>; // the last change of each reader, the newest at the end

constexpr std::size_t mostReaders = 100; // that a text names: whom it has forgotten may bring back what was deleted

struct Annotation {
    auto operator<=>(const Annotation&) const = default;

    std::string_view record;
    std::string_view change; // that has brought it; empty when nobody tells
};
using Annotations = std::vector<Annotation>;

struct NamedText {
    Annotations annotations;
    Names names;
};

bool IsOfSameReader(std::string_view name, std::string_view other) {
    return name.substr(0, name.find('.')) == other.substr(0, other.find('.'));
}

int GetNumber(std::string_view name) {
    return LeadingInteger(name.substr(std::min(name.find('.'), name.size() - 1) + 1));
}

bool HoldsChange(const Names& names, std::string_view change) {
    return std::ranges::any_of(
        names, [&](const auto& name) { return IsOfSameReader(name, change) && GetNumber(name) >= GetNumber(change); });
}

Names ReadNames(std::string_view text) {
    Names names;
    for (const std::string_view record : Parser::SplitRecords(text))
        if (Parser::IsNameRecord(record))
            for (auto& name : SplitString(record.substr(2), ' '))
                if (!name.empty() && !name.starts_with('='))
                    names.push_back(std::move(name));
    return names;
}

// Nobody can tell any more who has seen them.
void ForgetUnnamedChanges(NamedText& text) {
    for (auto& annotation : text.annotations)
        if (!HoldsChange(text.names, annotation.change))
            annotation.change = {};
}

// It follows the annotation, which is a part of the text.
std::string_view ReadChange(std::string_view text, std::string_view annotation) {
    constexpr std::string_view beginning = "\r\n~ =";
    text.remove_prefix(annotation.data() + annotation.size() - text.data());
    if (!text.starts_with(beginning))
        return {};
    text.remove_prefix(beginning.size());
    return text.substr(0, text.find_first_of("\r\n "));
}

NamedText Read(std::string_view text) {
    NamedText read{{}, ReadNames(text)};
    for (const std::string_view record : Parser::SplitAnnotations(text))
        read.annotations.push_back({record, ReadChange(text, record)});
    ForgetUnnamedChanges(read);
    return read;
}

std::string Write(const NamedText& named) {
    std::string text = "N";
    for (const auto& [record, change] : named.annotations) {
        text.append("\r\n").append(record);
        if (!change.empty())
            text.append("\r\n~ =").append(change);
    }
    text += "\r\n~";
    for (const auto& name : named.names)
        text += " " + name;
    return text;
}

// The newest of the others is the newest of both.
Names Unite(Names names, const Names& others) {
    for (const auto& name : std::views::reverse(others)) {
        if (HoldsChange(names, name))
            continue;
        std::erase_if(names, [&](const auto& older) { return IsOfSameReader(older, name); });
        names.insert(name == others.back() ? names.end() : names.begin(), name);
    }
    names.erase(names.begin(), names.end() - std::min(names.size(), mostReaders));
    return names;
}

const Annotation* Find(const NamedText& text, std::string_view record) {
    const auto found = std::ranges::find(text.annotations, record, &Annotation::record);
    return found == text.annotations.end() ? nullptr : &*found;
}

// Of two that look the same, one may have been drawn anew after the other was deleted.
std::string_view GetNewerChange(const Annotation& own, const Annotation& other, const Names& otherNames) {
    const bool isOwnNewer = !own.change.empty() && !HoldsChange(otherNames, own.change);
    return isOwnNewer || other.change.empty() ? own.change : other.change;
}

bool IsSame(NamedText text, NamedText other) {
    std::ranges::sort(text.annotations);
    std::ranges::sort(other.annotations);
    return text.annotations == other.annotations && text.names == other.names;
}

} // namespace

bool AnnotationsMerge::HaveSameAnnotations(std::string_view text, std::string_view other) {
    auto annotations = Parser::SplitAnnotations(text);
    auto others = Parser::SplitAnnotations(other);
    std::ranges::sort(annotations);
    std::ranges::sort(others);
    return annotations == others;
}

std::string AnnotationsMerge::NameChange(std::string_view text, std::string_view former, const std::string& name) {
    const NamedText before = Read(former);
    NamedText after{{}, Unite(before.names, {name})};
    for (const std::string_view record : Parser::SplitAnnotations(text))
        if (const Annotation* const known = Find(before, record))
            after.annotations.push_back(*known);
        else
            after.annotations.push_back({record, Parser::IsForeignRecord(record) ? std::string_view() : name});
    return Write(after);
}

std::optional<std::string> AnnotationsMerge::operator()(std::string_view presentText) const {
    const NamedText own = Read(written);
    const NamedText present = Read(presentText);
    const auto read = Parser::SplitAnnotations(known);
    const bool isOwnChangeThere = !own.names.empty() && HoldsChange(present.names, own.names.back());
    const auto isDeletedHere = [&](const Annotation& annotation) {
        return annotation.change.empty() ? !isOwnChangeThere && std::ranges::find(read, annotation.record) != read.end()
                                         : HoldsChange(own.names, annotation.change);
    };
    NamedText merged{{}, Unite(present.names, own.names)};
    for (const Annotation& annotation : own.annotations)
        if (Parser::IsForeignRecord(annotation.record))
            continue;
        else if (const Annotation* const other = Find(present, annotation.record))
            merged.annotations.push_back({annotation.record, GetNewerChange(annotation, *other, present.names)});
        else if (!annotation.change.empty() && !HoldsChange(present.names, annotation.change))
            merged.annotations.push_back(annotation);
    for (const Annotation& annotation : present.annotations)
        if (Parser::IsForeignRecord(annotation.record) || (!Find(own, annotation.record) && !isDeletedHere(annotation)))
            merged.annotations.push_back(annotation);
    ForgetUnnamedChanges(merged);
    const bool isUntouched = merged.annotations.empty() && present.annotations.empty() && present.names.empty();
    return isUntouched || IsSame(merged, present) ? std::nullopt : std::optional(Write(merged));
}
