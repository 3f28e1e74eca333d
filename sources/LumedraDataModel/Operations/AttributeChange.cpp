#include "LumedraDataModel/Operations/AttributeChange.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/DicomXml.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Annotations/AnnotationsMerge.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

namespace {

std::string GetAttributeName(std::uint32_t tag) {
    switch (tag) {
    case tag::GraphAttribute:
        return "annotations";
    case tag::Transforms:
        return "orientation";
    case tag::PixPm:
        return "calibration";
    default:
        return DMPACSMetaModel::GetInstance().GetTagName(tag).value_or("a value");
    }
}

// "Doe, John, study of 2024-05-17: annotations (archive Local)"
std::string DescribeChange(const DMDicomTreeElement& element, std::uint32_t tag, const std::string& archive) {
    const auto date = element.GetAttributeValue(tag::StudyDate, Relatives::Ancestors).value_or("");
    return element.GetAttributeValue(tag::PatientName, Relatives::Ancestors).value_or("") +
           (date.empty() ? "" : ", study of " + date) + ": " + GetAttributeName(tag) + " (archive " + archive + ")";
}

void CopyKey(const DMDicomTreeElement& element, DMDicomTreeElement& copy) {
    for (const auto* relative = &element; relative && relative->GetLevel() < level::WorkList;
         relative = relative->GetParent())
        if (const auto* const key = relative->FindAttribute(DMPACSMetaModel::GetUniqueKeyTag(relative->GetLevel())))
            copy.SetAttribute(*key);
}

constexpr const char* noteSubject = "Changes";

// The names of what is noted on disk. The keys of the element stand beside them, under the digits of their tags.
namespace field {
constexpr const char* level = "Level";
constexpr const char* tag = "Tag";
constexpr const char* value = "Value";
constexpr const char* known = "Known Value";
constexpr const char* archive = "Archive";
constexpr const char* description = "Description";
} // namespace field

} // namespace

AttributeChange::AttributeChange(DMDicomTreeElement& changed, DMDicomAttribute newAttribute, std::string knownValue,
                                 std::string itsArchive, Done whenDone)
    : done(std::move(whenDone)),
      element(&changed),
      key(changed.GetLevel()),
      attribute(std::move(newAttribute)),
      known(std::move(knownValue)),
      archive(std::move(itsArchive)),
      description(DescribeChange(changed, attribute.GetTag(), archive)) {
    CopyKey(changed, key);
    WriteNote();
}

std::vector<DiskNote> AttributeChange::FindLeftNotes() {
    return DiskNote::FindLeft(noteSubject);
}

AttributeChange::AttributeChange(const DiskNote& left)
    : isSent(true),
      failures(1),
      key(LeadingInteger(left.Get(field::level))),
      attribute(ParseHexTag(left.Get(field::tag)), left.Get(field::value)),
      known(left.Get(field::known)),
      archive(left.Get(field::archive)),
      description(left.Get(field::description)),
      note(left) {
    for (const auto& [name, value] : left.GetFields())
        if (const auto tag = ParseHexTag(name))
            key.SetAttributeValue(tag, value);
}

void AttributeChange::WriteNote() {
    DiskNote::Fields fields{{field::level, std::to_string(key.GetLevel())},
                            {field::tag, XmlTagName(attribute.GetTag())},
                            {field::value, attribute.GetValue()},
                            {field::known, known},
                            {field::archive, archive},
                            {field::description, description}};
    for (const auto& [tag, keyAttribute] : key.GetAttributes())
        fields[XmlTagName(tag)] = keyAttribute.GetValue();
    const auto older = std::exchange(note, DiskNote(noteSubject, std::move(fields)));
    if (older)
        older->Done();
}

void AttributeChange::RemoveNote() {
    if (note)
        std::exchange(note, std::nullopt)->Done();
}

std::string AttributeChange::Describe() {
    return description + (note->Keep() ? "" : ". Your disk is full: this is lost when you end Lumedra before");
}

// Two readers may change an image at the same time. What is said of a study is the same by all, unless it comes late.
DMMessengerSet::Merge AttributeChange::GetMerge() const {
    if (attribute.HasTag(tag::GraphAttribute))
        return [value = attribute.GetValue(), known = known](const auto& present) {
            const std::string merged = MergeAnnotations(value, known, present);
            return HaveSameAnnotations(merged, present) ? std::nullopt : std::optional(merged);
        };
    if (key.GetLevel() != level::Image && failures == 0)
        return {};
    return [value = attribute.GetValue(), known = known](const auto& present) {
        const bool mayBeReplaced = present != value && (present.empty() || present == known);
        return mayBeReplaced ? std::optional(value) : std::nullopt;
    };
}

AttributeChange::Place AttributeChange::GetPlace(const DMDicomTreeElement& element) {
    const int level = element.GetLevel();
    return {level, element.GetAttributeValue(DMPACSMetaModel::GetUniqueKeyTag(level)).value_or("")};
}

bool AttributeChange::HasSameTarget(const AttributeChange& other) const {
    return attribute.HasTag(other.attribute.GetTag()) && IsFor(other.key);
}

void AttributeChange::Replace(AttributeChange& older) {
    known = older.known;
    isDelayTold |= older.isDelayTold;
    WriteNote();
    older.RemoveNote();
}

// From now on the user knows the annotations that others have stored or deleted meanwhile. Else the next change, which
// he makes of these, would store or keep them as if they were his.
void AttributeChange::ShowIn(DMDicomTreeElement& target) {
    const bool isNew = element.Get() != &target;
    element = &target;
    if (attribute.HasTag(tag::GraphAttribute)) {
        if (!isNew)
            return;
        const auto* const present = target.FindAttribute(attribute.GetTag());
        const std::string former = std::exchange(known, present ? present->GetValue() : "");
        attribute.SetValue(MergeAnnotations(attribute.GetValue(), former, known));
        if (note)
            WriteNote();
    }
    target.SetAttribute(attribute);
}

bool AttributeChange::HasGivenWay() const {
    const auto* const present = key.FindAttribute(attribute.GetTag());
    return !attribute.HasTag(tag::GraphAttribute) && present && present->GetValue() != attribute.GetValue();
}

// When the archive has refused the value, the element may have it all the same, as it has come anew meanwhile.
void AttributeChange::UpdateElement(bool isCalibrationWaiting) {
    if (!element.Get())
        return;
    if (!key.FindAttribute(attribute.GetTag()))
        element.Get()->SetAttributeValue(attribute.GetTag(), known);
    else
        for (const auto tag : {attribute.GetTag(), tag::PixPm}) // annotations come with the calibration
            if (const auto* const present = key.FindAttribute(tag);
                present && !(tag == tag::PixPm && isCalibrationWaiting))
                element.Get()->SetAttribute(*present);
}

void AttributeChange::KeepForSession() {
    isSent = false;
    if (element.Get())
        element.Get()->SetAttribute(attribute);
}
