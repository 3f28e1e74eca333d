#include "StudyDataModel/Annotations/AnnotationsMerge.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"

#include <QCryptographicHash>

#include <algorithm>
#include <charconv>
#include <ranges>

namespace {

using Parser = DMAnnotationsOverlayParser;
using Names = std::vector<std::string>; // the last change of each reader, the newest at the end

constexpr std::size_t mostReaders = 100; // that a text names: whom it has forgotten may bring back what was deleted

// Of an annotation that somebody has moved or changed otherwise.
struct Past {
    auto operator<=>(const Past&) const = default;

    std::string origin;    // stands for what it was at first; empty: it still is
    std::int64_t time = 0; // of the change
    std::string base;      // the last change of somebody else whom the reader has seen before
};

struct Annotation {
    auto operator<=>(const Annotation&) const = default;

    std::string_view record;
    std::string_view change; // that has brought it; empty when nobody tells
    Past past;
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
            annotation = {annotation.record, {}, {}};
}

// Takes it from the beginning of the text.
std::string_view TakeWord(std::string_view& text, std::string_view beginning) {
    if (!text.starts_with(beginning))
        return {};
    text.remove_prefix(beginning.size());
    const std::string_view word = text.substr(0, text.find_first_of("\r\n "));
    text.remove_prefix(word.size());
    return word;
}

// The record is a part of the text, and its change follows it.
Annotation ReadAnnotation(std::string_view text, std::string_view record) {
    text.remove_prefix(record.data() + record.size() - text.data());
    Annotation annotation{record, TakeWord(text, "\r\n~ ="), {}};
    Past& past = annotation.past;
    past.origin = TakeWord(text, " =");
    const std::string_view time = TakeWord(text, " =");
    std::from_chars(time.data(), time.data() + time.size(), past.time);
    past.base = TakeWord(text, " =");
    return annotation;
}

NamedText Read(std::string_view text) {
    NamedText read{{}, ReadNames(text)};
    for (const std::string_view record : Parser::SplitAnnotations(text))
        read.annotations.push_back(ReadAnnotation(text, record));
    ForgetUnnamedChanges(read);
    return read;
}

std::string Write(const NamedText& named) {
    std::string text = "N";
    for (const auto& [record, change, past] : named.annotations) {
        text.append("\r\n").append(record);
        if (!change.empty())
            text.append("\r\n~ =").append(change);
        if (!change.empty() && !past.origin.empty())
            text += " =" + past.origin + " =" + std::to_string(past.time) + " =" + past.base;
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
const Annotation& GetNewer(const Annotation& own, const Annotation& other, const Names& otherNames) {
    const bool isOwnNewer = !own.change.empty() && !HoldsChange(otherNames, own.change);
    return isOwnNewer || other.change.empty() ? own : other;
}

std::string GetOrigin(const Annotation& annotation) {
    constexpr int length = 12;
    if (!annotation.past.origin.empty())
        return annotation.past.origin;
    const auto first = QByteArray::fromStdString(std::string(annotation.change).append(annotation.record));
    return QCryptographicHash::hash(first, QCryptographicHash::Md5).toHex().left(length).toStdString();
}

// Both have been made of the same annotation, and each text has only one of them.
bool IsOvertakenBy(const Annotation& annotation, const Annotation& other) {
    return GetOrigin(annotation) == GetOrigin(other) &&
           std::tie(annotation.past.time, annotation.change) < std::tie(other.past.time, other.change);
}

void RemoveOvertaken(Annotations& annotations, const Annotations& others) {
    std::erase_if(annotations, [&](const auto& annotation) {
        return std::ranges::any_of(others, [&](const auto& other) { return IsOvertakenBy(annotation, other); });
    });
}

Past MakePast(const Annotation& former, std::string_view name, std::int64_t time) {
    const bool isOwn = IsOfSameReader(former.change, name);
    return {GetOrigin(former), std::max(time, former.past.time + 1),
            isOwn ? former.past.base : std::string(former.change)};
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

std::string AnnotationsMerge::NameChange(std::string_view text, std::string_view former, const std::string& name,
                                         const Origins& origins) {
    const NamedText before = Read(former);
    NamedText after{{}, Unite(before.names, {name})};
    for (const std::string_view record : Parser::SplitAnnotations(text)) {
        if (const Annotation* const known = Find(before, record)) {
            after.annotations.push_back(*known);
            continue;
        }
        after.annotations.push_back({record, Parser::IsForeignRecord(record) ? std::string_view() : name, {}});
        const auto origin = origins.find(record);
        if (const auto* const changed = origin == origins.end() ? nullptr : Find(before, origin->second.formerRecord))
            after.annotations.back().past = MakePast(*changed, name, origin->second.time);
    }
    return Write(after);
}

AnnotationsMerge::OtherChange AnnotationsMerge::FindOtherChange(std::string_view record, std::string_view former,
                                                                std::string_view present) {
    const NamedText before = Read(former), after = Read(present);
    const Annotation* const annotation = Find(before, record);
    if (!annotation || Find(after, record))
        return OtherChange::None;
    const auto other =
        std::ranges::find_if(after.annotations, [&](const auto& later) { return IsOvertakenBy(*annotation, later); });
    if (other == after.annotations.end())
        return OtherChange::None;
    return other->past.base == annotation->change ? OtherChange::OfThis : OtherChange::OfEarlier;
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
    Annotations ownAlone, othersAlone;
    for (const Annotation& annotation : own.annotations)
        if (Parser::IsForeignRecord(annotation.record))
            continue;
        else if (const Annotation* const other = Find(present, annotation.record))
            merged.annotations.push_back(GetNewer(annotation, *other, present.names));
        else if (!annotation.change.empty() && !HoldsChange(present.names, annotation.change))
            ownAlone.push_back(annotation);
    for (const Annotation& annotation : present.annotations)
        if (Parser::IsForeignRecord(annotation.record) || (!Find(own, annotation.record) && !isDeletedHere(annotation)))
            othersAlone.push_back(annotation);
    RemoveOvertaken(ownAlone, othersAlone);
    RemoveOvertaken(othersAlone, ownAlone);
    std::ranges::move(ownAlone, std::back_inserter(merged.annotations));
    std::ranges::move(othersAlone, std::back_inserter(merged.annotations));
    ForgetUnnamedChanges(merged);
    const bool isUntouched = merged.annotations.empty() && present.annotations.empty() && present.names.empty();
    return isUntouched || IsSame(merged, present) ? std::nullopt : std::optional(Write(merged));
}
