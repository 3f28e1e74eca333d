#include "StudyDataModel/Annotations/AnnotationsMerge.h"

#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/Annotations/StoredAnnotations.h"

#include <algorithm>
#include <set>

namespace {

using Parser = DMAnnotationsOverlayParser;

bool IsWithoutComponents(const StoredAnnotation& annotation) {
    const auto components = SplitComponents(annotation.record);
    return !components.empty() &&
           std::ranges::all_of(components, [](const auto& text) { return text.ends_with("''"); });
}

StoredAnnotation Unite(const StoredAnnotation& own, const StoredAnnotation& present) {
    const auto components = SplitComponents(own.record), others = SplitComponents(present.record);
    if (components.empty() || others.empty())
        return std::ranges::max(present.changes) < std::ranges::max(own.changes) ? own : present;
    StoredAnnotation united = present.changes.front().name.empty() ? own : present;
    auto latest = others;
    for (std::size_t index = 0; index < latest.size(); ++index) {
        const bool isOwnLater = present.changes[index] < own.changes[index];
        latest[index] = (isOwnLater ? components : others)[index];
        united.changes[index] = (isOwnLater ? own : present).changes[index];
    }
    united.record = ReplaceComponents(present.record, latest);
    return united;
}

// Their identities, too: a template that another reader has calibrated anew has another record.
std::set<std::string> FindKnown(std::string_view records) {
    std::set<std::string> known;
    for (const auto& annotation : StoredAnnotations(records).annotations)
        known.insert({annotation.record, annotation.id});
    return known;
}

bool AreSame(StoredAnnotations text, StoredAnnotations other) {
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
    const StoredAnnotations before(former);
    StoredAnnotations after;
    after.names = before.names;
    after.names.Add(name);
    for (auto annotation : StoredAnnotations(text).annotations) {
        const StoredAnnotation* const known = before.Find(annotation);
        if (!known && !Parser::IsForeignRecord(annotation.record)) {
            annotation.changes.fill({0, name, {}, {}});
            annotation.id.clear();
        }
        after.Add(known ? *known : annotation);
    }
    return after.Write();
}

std::optional<std::string> AnnotationsMerge::operator()(std::string_view presentText) const {
    const StoredAnnotations own(written), present(presentText);
    const bool isOwnChangeThere = !own.names.Get().empty() && present.names.Hold(own.names.Get().back());
    const auto isDeletedHere = [&, known = FindKnown(known)](const StoredAnnotation& annotation) {
        return present.IsNamed(annotation)
                   ? own.names.HoldAll(annotation)
                   : !isOwnChangeThere && (known.contains(annotation.record) || known.contains(annotation.id));
    };
    StoredAnnotations merged;
    merged.names = present.names;
    merged.names.Add(own.names);
    for (const auto& annotation : own.annotations)
        if (Parser::IsForeignRecord(annotation.record))
            continue;
        else if (const auto* const other = present.Find(annotation))
            merged.Add(Unite(annotation, *other));
        else if (own.IsNamed(annotation) && !present.names.HoldAll(annotation))
            merged.Add(annotation);
    for (const auto& annotation : present.annotations)
        if (Parser::IsForeignRecord(annotation.record) || (!own.Find(annotation) && !isDeletedHere(annotation)))
            merged.Add(annotation);
    std::erase_if(merged.annotations, IsWithoutComponents);
    const bool isUntouched = merged.annotations.empty() && present.annotations.empty() && present.names.Get().empty();
    return isUntouched || AreSame(merged, present) ? std::nullopt : std::optional(merged.Write());
}
