#include "LumedraDataModel/Operations/AttributeChange.h"

#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/DicomXml.h"
#include "LumedraDataModel/Operations/NotedArchive.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlayParser.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

using namespace std::chrono_literals;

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

// "Doe, John, study of 2024-05-17: annotations"
std::string Describe(const DMDicomTreeElement& element, std::uint32_t tag) {
    const auto date = element.GetAttributeValue(tag::StudyDate, Relatives::Ancestors).value_or("");
    return element.GetAttributeValue(tag::PatientName, Relatives::Ancestors).value_or("") +
           (date.empty() ? "" : ", study of " + date) + ": " + GetAttributeName(tag);
}

std::string DescribeArchive(const std::string& name) {
    return " (archive " + name + ")";
}

void CopyKey(const DMDicomTreeElement& element, DMDicomTreeElement& copy) {
    for (const auto* relative = &element; relative && relative->GetLevel() < level::WorkList;
         relative = relative->GetParent())
        if (const auto* const key = relative->FindAttribute(DMPACSMetaModel::GetUniqueKeyTag(relative->GetLevel())))
            copy.SetAttribute(*key);
    if (const auto* const name = element.FindAttribute(tag::PatientName, Relatives::Ancestors))
        copy.SetAttribute(*name);
}

std::optional<std::string> FindValue(const DMDicomTreeElement& element, std::uint32_t tag) {
    const auto* const attribute = element.FindAttribute(tag);
    return attribute ? std::optional(attribute->GetValue()) : std::nullopt;
}

// Of an image that has come anew, the user has not read all that he has known before.
void AddRecords(std::string& records, std::string_view others) {
    std::string added;
    const auto known = DMAnnotationsOverlayParser::SplitAnnotations(records);
    for (const std::string_view record : DMAnnotationsOverlayParser::SplitAnnotations(others))
        if (std::ranges::find(known, record) == known.end())
            added.append("\r\n").append(record);
    records += added;
}

constexpr const char* noteSubject = "Changes";

// An archive that takes the place of another may get its studies one after the other.
constexpr std::chrono::days timeForStudiesToMove{14};

std::chrono::sys_days GetToday() {
    return std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now());
}

// The names of what is noted on disk. The keys of the element stand beside them, under the digits of their tags.
namespace field {
constexpr const char* level = "Level";
constexpr const char* tag = "Tag";
constexpr const char* value = "Value";
constexpr const char* change = "Change ";
constexpr const char* formerValue = "Former Value";
constexpr const char* knownRecords = "Known Records";
constexpr const char* description = "Description";
constexpr const char* time = "Time";
constexpr const char* stored = "Stored"; // so many seconds after the beginning of 1970
constexpr const char* moved = "Moved";   // so many days after it
} // namespace field

// Fields are kept in the order of their names.
std::string MakeChangeField(std::size_t index) {
    return field::change + std::to_string(1000 + index) + " ";
}

// Earlier versions noted the archive with it.
std::string ReadDescription(const DiskNote& note) {
    const std::string& description = note.Get(field::description);
    const std::string archive = DescribeArchive(ReadNotedArchive(note).GetName());
    return description.substr(0, description.size() - (description.ends_with(archive) ? archive.size() : 0));
}

} // namespace

AttributeChange::AttributeChange(DMDicomTreeElement& changed, DMDicomAttribute newAttribute,
                                 const DMArchiveLocation& itsLocation, std::optional<std::string> known, Done whenDone)
    : element(&changed),
      key(changed.GetLevel()),
      attribute(std::move(newAttribute)),
      location(itsLocation),
      description(Describe(changed, attribute.GetTag())),
      values{attribute.GetValue()},
      former(FindValue(changed, attribute.GetTag())),
      done{std::move(whenDone)} {
    if (known && attribute.HasTag(tag::GraphAttribute))
        knownRecords = *known;
    else if (known)
        former = known;
    CopyKey(changed, key);
    WriteNote();
}

std::vector<DiskNote> AttributeChange::FindLeftNotes() {
    return DiskNote::FindLeft(noteSubject);
}

AttributeChange::AttributeChange(const DiskNote& left)
    : key(LeadingInteger(left.Get(field::level))),
      attribute(ParseHexTag(left.Get(field::tag)), left.Get(field::value)),
      location(ReadNotedArchive(left)),
      description(ReadDescription(left)),
      knownRecords(left.Get(field::knownRecords)),
      earlierTime(left.GetFields().contains(field::time) ? left.Get(field::time) : left.GetTime()),
      note(left),
      isSent(true),
      looks(left.GetFields().contains(field::stored) ? 1 : 0) {
    std::string name;
    for (const auto& [fieldName, value] : left.GetFields())
        if (fieldName.starts_with(field::change)) {
            name = fieldName.substr(MakeChangeField(0).size());
            values.push_back(value);
        } else if (const auto tag = ParseHexTag(fieldName)) {
            key.SetAttributeValue(tag, value);
        }
    if (values.empty())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "A noted change has no value.\n");
    if (left.GetFields().contains(field::formerValue))
        former = left.Get(field::formerValue);
    if (looks > 0)
        stored = std::chrono::sys_seconds(std::chrono::seconds(LeadingInteger(left.Get(field::stored))));
    if (left.GetFields().contains(field::moved))
        moved = std::chrono::sys_days(std::chrono::days(LeadingInteger(left.Get(field::moved))));
    if (attribute.HasTag(tag::GraphAttribute) && !name.empty()) // noted by an older version, which told it there
        attribute.SetValue(AnnotationsMerge::NameChange(attribute.GetValue(), former.value_or(""), name));
}

AttributeChange::AttributeChange(const AttributeChange& annotations, const DMDicomAttribute& calibration)
    : key(annotations.key.GetLevel()),
      attribute(calibration),
      location(annotations.location),
      description(Describe(annotations.key, calibration.GetTag())),
      values{calibration.GetValue()},
      looks(1),
      stored(annotations.stored) {
    for (const auto& [tag, keyAttribute] : annotations.key.GetAttributes())
        if (tag != annotations.attribute.GetTag())
            key.SetAttribute(keyAttribute);
    WriteNote();
}

std::unique_ptr<AttributeChange> AttributeChange::MakeCalibration() const {
    const auto* const calibration = attribute.HasTag(tag::GraphAttribute) ? key.FindAttribute(tag::PixPm) : nullptr;
    return calibration ? std::unique_ptr<AttributeChange>(new AttributeChange(*this, *calibration)) : nullptr;
}

void AttributeChange::WriteNote() {
    DiskNote::Fields fields = NoteArchive(location);
    fields.insert({{field::level, std::to_string(key.GetLevel())},
                   {field::tag, XmlTagName(attribute.GetTag())},
                   {field::value, attribute.GetValue()},
                   {field::knownRecords, knownRecords},
                   {field::description, description}});
    if (former)
        fields[field::formerValue] = *former;
    for (std::size_t index = 0; index < values.size(); ++index)
        fields[MakeChangeField(index)] = values[index];
    if (!earlierTime.empty())
        fields[field::time] = earlierTime;
    if (looks > 0)
        fields[field::stored] = std::to_string(stored.time_since_epoch().count());
    if (moved)
        fields[field::moved] = std::to_string(moved->time_since_epoch().count());
    for (const auto& [tag, keyAttribute] : key.GetAttributes())
        fields[XmlTagName(tag)] = keyAttribute.GetValue();
    const auto older = std::exchange(note, DiskNote(noteSubject, std::move(fields)));
    if (older) {
        older->Done();
        Keep(); // a full disk has room again
    }
}

// It is noted: the next session may have to look in place of this one.
void AttributeChange::CountLook() {
    const std::string present = GetStoredValue(); // of annotations with what others have changed and deleted
    const bool isNew = !present.empty() && present != attribute.GetValue();
    if (isNew)
        attribute.SetValue(present);
    if (++looks == 1) {
        stored = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
        if (GivesWay()) { // nobody waits for it any more
            element = nullptr;
            restored.clear();
            done.clear();
        }
    }
    if (isNew || looks == 1)
        WriteNote();
}

bool AttributeChange::CanBeLost() const {
    return attribute.HasTag(tag::GraphAttribute) ||
           (attribute.HasTag(tag::PixPm) && GetStoredValue() == attribute.GetValue());
}

bool AttributeChange::GivesWay() const {
    return looks > 0 && !attribute.HasTag(tag::GraphAttribute);
}

std::chrono::system_clock::duration AttributeChange::GetTimeSinceStored() const {
    return std::chrono::system_clock::now() - stored;
}

void AttributeChange::MoveTo(const DMArchiveLocation& newLocation) {
    location = newLocation;
    moved = GetToday();
    failures = timesMissing = 0;
    pauseEnd = {};
    WriteNote();
}

bool AttributeChange::HasMovedLately() const {
    return moved && GetToday() - *moved < timeForStudiesToMove;
}

std::string AttributeChange::GetDescription(const std::string& archiveName) const {
    return description + DescribeArchive(archiveName) + (earlierTime.empty() ? "" : ", changed " + earlierTime);
}

// Two readers may calibrate or turn an image at the same time. What is said of a study is the same by all, unless it
// comes late.
bool AttributeChange::MayReplaceThatOfOthers() const {
    return !earlierTime.empty() || (former && (key.GetLevel() == level::Image || GetAge() > 2s));
}

DMMessengerSet::Merge AttributeChange::GetMerge() const {
    if (attribute.HasTag(tag::GraphAttribute))
        return AnnotationsMerge{attribute.GetValue(), knownRecords};
    if (GivesWay())
        return [value = attribute.GetValue()](const auto& present) {
            return present.empty() ? std::optional(value) : std::nullopt;
        };
    if (!MayReplaceThatOfOthers())
        return {};
    return [values = values, former = former](const auto& present) -> std::optional<std::string> {
        const bool isOfOthers =
            !present.empty() && present != former && std::ranges::find(values, present) == values.end();
        return isOfOthers || present == values.back() ? std::nullopt : std::optional(values.back());
    };
}

AttributeChange::Place AttributeChange::GetPlace(const DMDicomTreeElement& element) {
    const int level = element.GetLevel();
    return {level, element.GetAttributeValue(DMPACSMetaModel::GetUniqueKeyTag(level)).value_or("")};
}

bool AttributeChange::HasSameTarget(const AttributeChange& other) const {
    return attribute.HasTag(other.attribute.GetTag()) && IsFor(other.key);
}

void AttributeChange::Follow(const AttributeChange& older) {
    constexpr std::ptrdiff_t mostValues = 30;
    if (older.looks > 1 || older.GivesWay()) // this one was made of what others had left of it by then
        return;
    if (attribute.HasTag(tag::GraphAttribute)) {
        const std::string& olderText = older.attribute.GetValue();
        attribute.SetValue(GetMerge()(olderText).value_or(olderText)); // it may be of the image before it came anew
        AddRecords(knownRecords, older.knownRecords);
        return WriteNote();
    }
    const auto restoredHere = std::ranges::find_if(
        older.restored, [&](const auto& known) { return known.element.Get() && known.element.Get() == element.Get(); });
    former = restoredHere != older.restored.end() ? restoredHere->former : older.former;
    auto olderValues = older.values;
    if (!older.isSent)
        olderValues.pop_back();
    values.insert(values.begin(), olderValues.begin(), olderValues.end());
    values.erase(values.begin(), values.end() - std::min(std::ssize(values), mostValues));
    WriteNote();
}

void AttributeChange::Replace(AttributeChange& older) {
    done.insert(done.begin(), older.done.begin(), older.done.end());
    restored.insert(restored.begin(), older.restored.begin(), older.restored.end());
    isDelayTold |= older.IsPromised();
    begin = older.begin;
    moved = std::max(moved, older.moved);
    looks = std::min(looks, older.looks); // what one of them has to bring is not there yet
    Follow(older);
    older.note->Done();
    Keep();
}

std::string AttributeChange::GetStoredValue() const {
    return FindValue(key, attribute.GetTag()).value_or("");
}

bool AttributeChange::HasGivenWay() const {
    return !attribute.HasTag(tag::GraphAttribute) && !GivesWay() && GetStoredValue() != attribute.GetValue();
}

void AttributeChange::Restore(DMDicomTreeElement& target) {
    const auto tag = attribute.GetTag();
    const bool isKnown =
        std::ranges::any_of(restored, [&](const RestoredElement& known) { return known.element.Get() == &target; });
    if (isKnown)
        return;
    const auto present = FindValue(target, tag);
    restored.push_back({&target, present});
    if (attribute.HasTag(tag::GraphAttribute))
        target.SetAttributeValue(tag, GetMerge()(present.value_or("")).value_or(present.value_or("")));
    else
        target.SetAttribute(attribute);
}

void AttributeChange::TakeBack() const {
    for (const auto& [reference, formerThere] : restored)
        if (auto* const target = reference.Get(); target && formerThere)
            target->SetAttributeValue(attribute.GetTag(), *formerThere);
        else if (target)
            target->RemoveAttribute(attribute.GetTag());
}

void AttributeChange::End(const DMException* failure, bool isCalibratedSince) {
    if (!key.FindAttribute(attribute.GetTag())) {
        TakeBack();
    } else {
        const auto update = [&](const platform::WeakPointer<DMDicomTreeElement>& reference) {
            for (const auto tag : {attribute.GetTag(), tag::PixPm}) // annotations come with the calibration
                if (const auto* const present = key.FindAttribute(tag);
                    present && reference.Get() && !(tag == tag::PixPm && isCalibratedSince))
                    reference.Get()->SetAttribute(*present);
        };
        update(element);
        std::ranges::for_each(restored, update, &RestoredElement::element);
    }
    TellEnd(failure);
}

void AttributeChange::TellEnd(const DMException* failure) {
    for (const auto& tell : std::vector(done)) // who may make another change in place of this one
        if (tell)
            tell(failure);
}
