#include "StudyDataModel/Annotations/AnnotationsMerge.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"

#include <QCryptographicHash>

#include <algorithm>
#include <array>
#include <charconv>
#include <ranges>

namespace {

using Parser = DMAnnotationsOverlayParser;
using Names = std::vector<std::string>; // the last change of each reader, the newest at the end

constexpr std::size_t mostReaders = 100; // that a text names: whom it has forgotten may bring back what was deleted

struct Change {
    auto operator<=>(const Change&) const = default;

    std::int64_t time = 0; // 0: it has brought the annotation
    std::string name;      // empty when nobody tells
    std::string base;      // the last change of somebody else whom the reader has seen before
};

// Of a prosthesis each component has a last change of its own, of all else both are the same.
using Changes = std::array<Change, 2>;

struct Annotation {
    auto operator<=>(const Annotation&) const = default;

    std::string record;
    Changes changes;
    std::string origin; // stands for what it was before somebody has changed it; empty: it still is
    std::string size;   // of a pixel, when it was changed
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

bool HoldsChanges(const Names& names, const Annotation& annotation) {
    return std::ranges::all_of(annotation.changes, [&](const auto& change) { return HoldsChange(names, change.name); });
}

bool IsNamed(const Annotation& annotation) {
    return !annotation.changes.front().name.empty();
}

// Nobody can tell any more who has seen them.
void ForgetUnnamedChanges(NamedText& text) {
    for (auto& annotation : text.annotations)
        if (!HoldsChanges(text.names, annotation))
            annotation = {annotation.record, {}, {}, {}};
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

// Takes what is told of each of the changes: once if it is the same.
std::array<std::string, 2> TakeWords(std::string_view& text, std::string_view beginning) {
    const std::string_view word = TakeWord(text, beginning);
    const auto comma = word.find(',');
    return {std::string(word.substr(0, comma)), std::string(word.substr(comma == word.npos ? 0 : comma + 1))};
}

std::string JoinWords(const std::string& word, const std::string& other) {
    return " =" + (word == other ? word : word + ',' + other);
}

// The record is a part of the text, and its changes follow it.
Annotation ReadAnnotation(std::string_view text, std::string_view record) {
    text.remove_prefix(record.data() + record.size() - text.data());
    Annotation annotation{std::string(record), {}, {}, {}};
    const auto names = TakeWords(text, "\r\n~ =");
    annotation.origin = TakeWord(text, " =");
    const auto times = TakeWords(text, " ="), bases = TakeWords(text, " =");
    annotation.size = TakeWord(text, " =");
    for (std::size_t index = 0; index < names.size(); ++index) {
        Change& change = annotation.changes[index];
        change = {0, names[index], bases[index]};
        std::from_chars(times[index].data(), times[index].data() + times[index].size(), change.time);
    }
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
    for (const auto& annotation : named.annotations) {
        text.append("\r\n").append(annotation.record);
        if (!IsNamed(annotation))
            continue;
        const auto& [change, other] = annotation.changes;
        text += "\r\n~" + JoinWords(change.name, other.name);
        if (!annotation.origin.empty())
            text += " =" + annotation.origin + JoinWords(std::to_string(change.time), std::to_string(other.time)) +
                    JoinWords(change.base, other.base) + " =" + annotation.size;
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
    const bool isOwnNewer = IsNamed(own) && !HoldsChanges(otherNames, own);
    return isOwnNewer || !IsNamed(other) ? own : other;
}

std::string GetOrigin(const Annotation& annotation) {
    constexpr int length = 12;
    if (!annotation.origin.empty())
        return annotation.origin;
    const auto first = QByteArray::fromStdString(annotation.changes.front().name + annotation.record);
    return QCryptographicHash::hash(first, QCryptographicHash::Md5).toHex().left(length).toStdString();
}

// What a record tells of each component of a prosthesis, and what follows. None for any other annotation.
struct Components {
    std::array<std::string, 2> texts;
    std::string end;
};

std::optional<Components> SplitComponents(const std::string& record) {
    const auto pieces = SplitString(record, '\'');
    if (!record.starts_with("Y ") || pieces.size() != 5)
        return std::nullopt;
    return Components{{pieces[0].substr(1) + '\'' + pieces[1] + '\'', pieces[2] + '\'' + pieces[3] + '\''}, pieces[4]};
}

bool IsWithoutComponents(const Annotation& annotation) {
    const auto components = SplitComponents(annotation.record);
    return components && std::ranges::all_of(components->texts, [](const auto& text) { return text.ends_with("''"); });
}

// What two readers have made of the same annotation: as the later one has left it, and of a prosthesis each component.
Annotation Unite(const Annotation& annotation, const Annotation& other) {
    const auto components = SplitComponents(annotation.record), others = SplitComponents(other.record);
    if (!components || !others || components->end != others->end)
        return std::ranges::max(annotation.changes) < std::ranges::max(other.changes) ? other : annotation;
    Annotation united{"Y", annotation.changes, GetOrigin(annotation), annotation.size};
    for (std::size_t index = 0; index < united.changes.size(); ++index) {
        const bool isOvertaken = annotation.changes[index] < other.changes[index];
        united.changes[index] = (isOvertaken ? other : annotation).changes[index];
        united.record += (isOvertaken ? others : components)->texts[index];
    }
    united.record += components->end;
    return united;
}

// Of a prosthesis whose places are told for two sizes of a pixel both stay, so that somebody sees it and chooses.
bool AreOne(const Annotation& annotation, const Annotation& other) {
    return GetOrigin(annotation) == GetOrigin(other) &&
           (annotation.size == other.size || !SplitComponents(annotation.record));
}

void UniteChanged(Annotations& annotations, Annotations& others) {
    for (Annotation& annotation : annotations) {
        const auto same =
            std::ranges::stable_partition(others, [&](const auto& other) { return !AreOne(annotation, other); });
        for (const Annotation& other : same)
            annotation = Unite(annotation, other);
        others.erase(same.begin(), same.end());
    }
    std::erase_if(annotations, IsWithoutComponents);
}

// The former annotation has become this record.
Annotation MakeChanged(const Annotation& former, std::string_view record, const std::string& name, std::int64_t time,
                       const std::string& size) {
    Annotation changed{std::string(record), former.changes, GetOrigin(former), size};
    const auto components = SplitComponents(changed.record), before = SplitComponents(former.record);
    for (std::size_t index = 0; index < changed.changes.size(); ++index) {
        Change& change = changed.changes[index];
        if (!components || !before || components->texts[index] != before->texts[index])
            change = {std::max(time, change.time + 1), name,
                      IsOfSameReader(change.name, name) ? change.base : change.name};
        else if (!IsNamed(former))
            change.name = name;
    }
    return changed;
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
                                         const Origins& origins, const std::string& pixelSize) {
    const NamedText before = Read(former);
    NamedText after{{}, Unite(before.names, {name})};
    for (const std::string_view record : Parser::SplitAnnotations(text)) {
        const auto origin = origins.find(record);
        if (const Annotation* const known = Find(before, record))
            after.annotations.push_back(*known);
        else if (const auto* const changed =
                     origin == origins.end() ? nullptr : Find(before, origin->second.formerRecord))
            after.annotations.push_back(MakeChanged(*changed, record, name, origin->second.time, pixelSize));
        else if (Parser::IsForeignRecord(record))
            after.annotations.push_back({std::string(record), {}, {}, {}});
        else
            after.annotations.push_back({std::string(record), {Change{0, name, {}}, Change{0, name, {}}}, {}, {}});
    }
    return Write(after);
}

AnnotationsMerge::OtherChange AnnotationsMerge::FindOtherChange(std::string_view record, std::string_view former,
                                                                std::string_view present) {
    const NamedText before = Read(former), after = Read(present);
    const Annotation* const annotation = Find(before, record);
    if (!annotation || Find(after, record))
        return OtherChange::None;
    const auto other = std::ranges::find_if(after.annotations, [&](const auto& later) {
        return AreOne(*annotation, later) && Unite(*annotation, later) != *annotation;
    });
    if (other == after.annotations.end())
        return OtherChange::None;
    auto found = OtherChange::OfThis;
    for (std::size_t index = 0; index < other->changes.size(); ++index) {
        const Change &own = annotation->changes[index], &later = other->changes[index];
        if (own < later && own.time > 0 && later.base != own.name && !IsOfSameReader(later.name, own.name))
            return OtherChange::OfEarlier;
        if (own < later && later < std::ranges::max(annotation->changes))
            found = OtherChange::OfOtherComponent;
    }
    return found;
}

std::optional<std::string> AnnotationsMerge::operator()(std::string_view presentText) const {
    const NamedText own = Read(written);
    const NamedText present = Read(presentText);
    const auto read = Parser::SplitAnnotations(known);
    const bool isOwnChangeThere = !own.names.empty() && HoldsChange(present.names, own.names.back());
    const auto isDeletedHere = [&](const Annotation& annotation) {
        return IsNamed(annotation) ? HoldsChanges(own.names, annotation)
                                   : !isOwnChangeThere && std::ranges::find(read, annotation.record) != read.end();
    };
    NamedText merged{{}, Unite(present.names, own.names)};
    Annotations ownAlone, othersAlone;
    for (const Annotation& annotation : own.annotations)
        if (Parser::IsForeignRecord(annotation.record))
            continue;
        else if (const Annotation* const other = Find(present, annotation.record))
            merged.annotations.push_back(GetNewer(annotation, *other, present.names));
        else if (IsNamed(annotation) && !HoldsChanges(present.names, annotation))
            ownAlone.push_back(annotation);
    for (const Annotation& annotation : present.annotations)
        if (Parser::IsForeignRecord(annotation.record) || (!Find(own, annotation.record) && !isDeletedHere(annotation)))
            othersAlone.push_back(annotation);
    UniteChanged(ownAlone, othersAlone);
    std::ranges::move(ownAlone, std::back_inserter(merged.annotations));
    std::ranges::move(othersAlone, std::back_inserter(merged.annotations));
    ForgetUnnamedChanges(merged);
    const bool isUntouched = merged.annotations.empty() && present.annotations.empty() && present.names.empty();
    return isUntouched || IsSame(merged, present) ? std::nullopt : std::optional(Write(merged));
}
