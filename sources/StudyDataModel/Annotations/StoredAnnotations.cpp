#include "StudyDataModel/Annotations/StoredAnnotations.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"

#include <QCryptographicHash>

#include <algorithm>
#include <charconv>
#include <ranges>

namespace {

using Parser = DMAnnotationsOverlayParser;
using Words = std::array<std::string, 2>; // what is told of each change

constexpr std::size_t mostReaders = 100; // that a text names: whom it has forgotten may bring back what was deleted

int GetNumber(std::string_view change) {
    return LeadingInteger(change.substr(std::min(change.find('.'), change.size() - 1) + 1));
}

std::string MakeId(const std::string& text) {
    constexpr int length = 12;
    return QCryptographicHash::hash(QByteArray::fromStdString(text), QCryptographicHash::Md5)
        .toHex()
        .left(length)
        .toStdString();
}

std::string MakeFirstId(const StoredAnnotation& annotation) {
    return MakeId(annotation.changes.front().name + annotation.record);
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

// It is told once if it is the same.
Words TakeWords(std::string_view& text, std::string_view beginning) {
    const std::string_view word = TakeWord(text, beginning);
    const auto comma = word.find(',');
    return {std::string(word.substr(0, comma)), std::string(word.substr(comma == word.npos ? 0 : comma + 1))};
}

std::string JoinWords(const std::string& word, const std::string& other) {
    return " =" + (word == other ? word : word + ',' + other);
}

// The record is a part of the text, and its changes follow it.
StoredAnnotation ReadAnnotation(std::string_view text, std::string_view record) {
    text.remove_prefix(record.data() + record.size() - text.data());
    StoredAnnotation annotation{std::string(record), {}, {}};
    const Words names = TakeWords(text, "\r\n~ =");
    annotation.id = TakeWord(text, " =");
    const Words times = TakeWords(text, " ="), bases = TakeWords(text, " ="), sizes = TakeWords(text, " =");
    for (std::size_t index = 0; index < names.size(); ++index) {
        annotation.changes[index] = {0, names[index], bases[index], sizes[index]};
        std::from_chars(times[index].data(), times[index].data() + times[index].size(), annotation.changes[index].time);
    }
    return annotation;
}

// As little as it takes to read it again.
std::string WriteChanges(const StoredAnnotation& annotation) {
    const auto& [change, other] = annotation.changes;
    const std::string names = "\r\n~" + JoinWords(change.name, other.name);
    if (change != other || change != AnnotationChange{0, change.name, {}, {}} ||
        annotation.id != MakeFirstId(annotation))
        return names + " =" + annotation.id + JoinWords(std::to_string(change.time), std::to_string(other.time)) +
               JoinWords(change.base, other.base) + JoinWords(change.size, other.size);
    return change.name.empty() ? "" : names;
}

} // namespace

std::vector<std::string> SplitComponents(const std::string& record) {
    const auto pieces = SplitString(record.substr(0, record.find('\r')), '\'');
    if (!record.starts_with("Y ") || pieces.size() != 5)
        return {};
    return {pieces[0].substr(1) + '\'' + pieces[1] + '\'', pieces[2] + '\'' + pieces[3] + '\''};
}

std::string ReplaceComponents(const std::string& record, const std::vector<std::string>& components) {
    const std::string first = record.substr(0, record.find('\r'));
    std::string replaced = "Y";
    for (const auto& component : components)
        replaced += component;
    replaced += first.substr(first.rfind('\'') + 1);
    const int frame =
        Parser::ReadFrame(std::string_view(record).substr(std::min(first.size() + 2, record.size())), first);
    return frame > 0 ? replaced + "\r\n" + Parser::MakeFrameRecord(frame, replaced) : replaced;
}

StoredAnnotation StoredAnnotation::Change(const std::string& formerRecord, const std::string& newRecord,
                                          const AnnotationChange& change) const {
    const auto replace = [&](AnnotationChange& former) {
        const bool isOfSameReader = ChangeNames::AreOfSameReader(former.name, change.name);
        former = {std::max(change.time, former.time + 1), change.name, isOfSameReader ? former.base : former.name,
                  change.size};
    };
    const auto before = SplitComponents(formerRecord), after = SplitComponents(newRecord);
    auto components = SplitComponents(record);
    StoredAnnotation changed = *this;
    if (before.empty() || after.empty() || components.empty()) {
        if (newRecord == formerRecord)
            return changed;
        changed.record = newRecord;
        std::ranges::for_each(changed.changes, replace);
        return changed;
    }
    for (std::size_t index = 0; index < components.size(); ++index) {
        AnnotationChange& last = changed.changes[index];
        if (after[index] != before[index])
            replace(last);
        else if (last.IsForOtherSize(change.size))
            last = {last.time + 1, last.name, last.base, change.size};
        else
            continue;
        components[index] = after[index];
    }
    for (AnnotationChange& last : changed.changes)
        if (last.name.empty() && newRecord != formerRecord)
            last.name = change.name; // nobody could tell else who has seen both
    changed.record = ReplaceComponents(newRecord, components);
    return changed;
}

bool ChangeNames::AreOfSameReader(std::string_view change, std::string_view other) {
    return change.substr(0, change.find('.')) == other.substr(0, other.find('.'));
}

bool ChangeNames::Hold(std::string_view change) const {
    return std::ranges::any_of(
        names, [&](const auto& name) { return AreOfSameReader(name, change) && GetNumber(name) >= GetNumber(change); });
}

bool ChangeNames::HoldAll(const StoredAnnotation& annotation) const {
    return std::ranges::all_of(annotation.changes, [&](const auto& change) { return Hold(change.name); });
}

void ChangeNames::Add(std::string_view change) {
    if (change.empty() || Hold(change))
        return;
    std::erase_if(names, [&](const auto& older) { return AreOfSameReader(older, change); });
    names.emplace_back(change);
    names.erase(names.begin(), names.end() - std::min(names.size(), mostReaders));
}

// The newest of the others is the newest of both.
void ChangeNames::Add(const ChangeNames& others) {
    ChangeNames all;
    for (const auto& name : others.names)
        if (name != others.names.back())
            all.Add(name);
    for (const auto& name : names)
        all.Add(name);
    if (!others.names.empty())
        all.Add(others.names.back());
    names = std::move(all.names);
}

StoredAnnotations::StoredAnnotations(std::string_view text) {
    for (const std::string_view record : Parser::SplitRecords(text))
        if (Parser::IsNameRecord(record))
            for (const auto& name : SplitString(record.substr(2), ' '))
                if (!name.starts_with('='))
                    names.Add(name);
    for (const std::string_view record : Parser::SplitAnnotations(text))
        Add(ReadAnnotation(text, record));
}

std::string StoredAnnotations::Write() const {
    std::string text = "N";
    for (const auto& annotation : annotations)
        text.append("\r\n").append(annotation.record).append(WriteChanges(annotation));
    if (!names.Get().empty())
        text += "\r\n~";
    for (const auto& name : names.Get())
        text += " " + name;
    return text;
}

void StoredAnnotations::Add(StoredAnnotation annotation) {
    if (annotation.id.empty())
        annotation.id = MakeFirstId(annotation);
    while (std::ranges::find(annotations, annotation.id, &StoredAnnotation::id) != annotations.end())
        annotation.id = MakeId(annotation.id); // somebody has drawn the same twice
    annotations.push_back(std::move(annotation));
}

// Programs that tell no changes leave nothing but the record to know it by.
const StoredAnnotation* StoredAnnotations::Find(const StoredAnnotation& sought) const {
    auto found = std::ranges::find(annotations, sought.id, &StoredAnnotation::id);
    if (found == annotations.end())
        found = std::ranges::find_if(annotations, [&](const auto& annotation) {
            const bool isNamed = !annotation.changes.front().name.empty() && !sought.changes.front().name.empty();
            return !isNamed && annotation.record == sought.record;
        });
    return found == annotations.end() ? nullptr : &*found;
}

bool StoredAnnotations::IsNamed(const StoredAnnotation& annotation) const {
    return !annotation.changes.front().name.empty() && names.HoldAll(annotation);
}
