#include "WorklistViewer/QualityControl/DMQCActionEdit.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/Operations/OwnedStudy.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextCase.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Images/Corrections.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "WorklistViewer/QualityControl/DMDate.h"
#include "WorklistViewer/QualityControl/PersonalData.h"
#include "WorklistViewer/QualityControl/WaitForArchive.h"

#include <QTime>

#include <cstdio>
#include <limits>
#include <set>

using namespace std::chrono_literals;

namespace {

using Attributes = DMQCActionEdit::Attributes;

constexpr unsigned valueCannotBeStored = 20123, sexCannotBeStored = 20124, invalidTime = 20125;
constexpr std::size_t mostImages = 1000; // of one transaction

constexpr std::uint32_t identityTags[] = {tag::PatientName, tag::PatientBirthDate, tag::PatientSex};
constexpr std::uint32_t codeTags[] = {tag::PatientSex,     tag::Modality,           tag::BodyPartExamined,
                                      tag::ViewPosition,   tag::PatientOrientation, tag::Laterality,
                                      tag::ImageLaterality};

std::string GetValue(const Attributes& attributes, std::uint32_t tag) {
    const auto* attribute = attributes.FindAttribute(tag);
    return attribute ? attribute->GetValue() : "";
}

// Archives drop the blanks around a value: with them an ID would look new, and be another patient's.
std::string Trim(const std::string& text) {
    const auto first = text.find_first_not_of(' ');
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(' ') - first + 1);
}

// Codes have capital letters only. Names are shown as "Doe, Jane", dates as "15-01-2004", and times as "09:12:00"; they
// are typed so.
std::string ToStoredForm(std::uint32_t tag, const std::string& typed) {
    if (std::ranges::find(codeTags, tag) != std::end(codeTags))
        return platform::ToUpper(typed);
    const auto representation = DMPACSMetaModel::GetInstance().GetTagValueRepresentation(tag);
    if (representation == DMValueRepresentation::DA)
        return ParseShownDate(typed);
    if (representation == DMValueRepresentation::TM)
        return QString::fromStdString(typed).remove(':').toStdString();
    const auto comma = typed.find(',');
    const bool isName = representation == DMValueRepresentation::PN;
    if (!isName || comma == typed.npos || typed.find_first_of("^=") != typed.npos)
        return typed;
    return Trim(typed.substr(0, comma)) + '^' + Trim(typed.substr(comma + 1));
}

bool AreSameInCapitals(const std::string& one, const std::string& other) {
    return platform::ToUpper(one) == platform::ToUpper(other);
}

bool IsSex(const std::string& value) {
    constexpr std::string_view sexes[] = {"", "F", "M", "O"};
    return std::ranges::find(sexes, value) != std::end(sexes);
}

bool IsInvalidDate(const DMDicomAttribute& value) {
    const auto* const definition = DMPACSMetaModel::GetInstance().FindTagDefinition(value.GetTag());
    return definition && definition->valueRepresentation == DMValueRepresentation::DA && !DMDate(value).IsValid();
}

bool IsInvalidTime(const DMDicomAttribute& value) {
    const auto text = QString::fromStdString(value.GetValue());
    return DMPACSMetaModel::GetInstance().GetTagValueRepresentation(value.GetTag()) == DMValueRepresentation::TM &&
           !text.isEmpty() && !QTime::fromString(text, "HHmm").isValid() &&
           !QTime::fromString(text, "HHmmss").isValid();
}

// An archive cuts off what is too long, and takes a backslash for the end of a value: patient "A\2" would become "A".
bool CanBeStored(const DMDicomAttribute& value) {
    using VR = DMValueRepresentation;
    constexpr std::uint32_t singleValues[] = {tag::PatientID, tag::PatientName, tag::AccessionNumber};
    const bool hasOneValue = std::ranges::find(singleValues, value.GetTag()) != std::end(singleValues);
    const auto representation = DMPACSMetaModel::GetInstance().GetTagValueRepresentation(value.GetTag());
    const bool isShort = representation == VR::SH || representation == VR::CS;
    const bool isLong = representation == VR::LO || representation == VR::PN;
    const int longest = isShort ? 16 : isLong ? 64 : std::numeric_limits<int>::max();
    int length = 0;
    for (const char c : value.GetValue()) {
        if (c == '\\' && hasOneValue)
            return false;
        const bool beginsAnew = c == '\\' || (representation == VR::PN && c == '='); // the name in other letters
        const bool beginsLetter = (c & 0xC0) != 0x80;
        length = beginsAnew ? 0 : length + beginsLetter;
        if (length > longest)
            return false;
    }
    return true;
}

// Of one patient, his allergies, say: not each of his studies need tell of them all.
std::string CollectValues(const std::vector<Attributes>& studies, std::uint32_t tag) {
    std::string collected;
    for (const auto& study : studies)
        collected = UniteValues(collected, GetValue(study, tag));
    return collected;
}

bool HasPatientData(const Attributes& attributes) {
    return std::ranges::any_of(DMPACSMetaModel::GetInstance().GetTags(level::Patient), [&](auto tag) {
        return attributes.HasAttribute(tag) && !DMPACSMetaModel::DiffersByStudy(tag);
    });
}

std::string ToHex(std::uint32_t tag) {
    char text[9];
    std::snprintf(text, sizeof text, "%08x", tag);
    return text;
}

} // namespace

DMQCActionEdit::DMQCActionEdit(const std::string& description, const DMArchiveLocation& location, DMImage& image,
                               int level)
    : DMQCAction(description, location, image, level) {}

DMQCActionEdit::DMQCActionEdit(const std::string& description, const DMArchiveLocation& location, const Images& images)
    : DMQCAction(description, location, images) {}

void DMQCActionEdit::ListTransactions() {
    imageLists.clear();
    listsByStudy.clear();
    newAges.clear();
    if (GetLevel() == level::Patient && HasNoPatientId())
        return; // his images are listed by the study
    std::size_t count = 0;
    for (const auto* image : GetSources()) {
        if (count++ % mostImages == 0)
            imageLists.emplace_back();
        imageLists.back() += GetStoredValue(*image, tag::SOPInstanceUID) + '\\';
    }
}

DMQCAction::Images DMQCActionEdit::GetSourcesOf(int transactions) const {
    const auto images = GetSources();
    const auto lists = (images.size() + mostImages - 1) / mostImages; // of which the last one goes first
    const auto others = (lists - std::min(lists, static_cast<std::size_t>(transactions))) * mostImages;
    return {images.begin() + static_cast<std::ptrdiff_t>(std::min(others, images.size())), images.end()};
}

DMQCAction::Images DMQCActionEdit::PrepareImageList() {
    if (GetLevel() == level::Patient) // edited as a whole
        return GetSources();
    auto images = DMQCAction::PrepareImageList();
    const auto isTold = [](const DMDicomTag* definition) { return definition->queryUsage == 0; };
    if (MovesImages() || !std::ranges::all_of(editableAttributes, isTold)) // a move may leave personal data behind
        LoadValues({&GetFirstSource()});
    return images;
}

void DMQCActionEdit::LoadValues(Images images) {
    std::erase_if(images, [](const DMImage* image) { return image->IsLoaded(); });
    if (images.empty())
        return;
    DMArchiveLocation archive(GetArchiveLocation());
    const DMPACSProfile profile("", &archive, nullptr, nullptr, DMSelectionFilter(SelectionType::Element), false, true,
                                false);
    try {
        WaitForArchive([&](DMLumedraWorkflow& workflow) {
            workflow.LoadImages({images.begin(), images.end()}, profile);
        });
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() == DMDicomErrorCode::USER_CANCELLED)
            throw;
        LogException(LogLevel::Warn, exception); // they can be corrected all the same
    }
    for (DMImage* const image : images)
        image->ValidateDataset();
}

bool DMQCActionEdit::IsValid() const {
    return valid && !sources.empty() && !modified.GetAttributes().empty();
}

bool DMQCActionEdit::ChangesPatient() const {
    return !MovesImages() && !HasNoPatientId() && HasPatientData(modified);
}

void DMQCActionEdit::SetHint(int /*targetLevel*/, bool newPatient) {
    switch (GetLevel()) {
    case level::Image:
        return LoadHint(20051);
    case level::Series:
        return LoadHint(20053);
    case level::Study:
        return LoadHint(20054);
    case level::Patient:
        return LoadHint(newPatient ? 20052 : 20063);
    default:
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "QC level out of range.\n");
    }
}

void DMQCActionEdit::SetModifiedAttributes(const Attributes& values) {
    if (sources.empty())
        throw DMException(DMBasicErrorCode::OBJECT_NOT_INITIALISED, "No images set to modify.\n");
    if (values.GetAttributes().empty())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "No attributes to modify.\n");
    ReadSource();
    logText.clear();
    refusedTag = 0;
    modified.RemoveAllAttributes();
    failedTransactionCount = 0;
    ListTransactions();
    for (const auto& [tag, attribute] : values.GetAttributes()) {
        const bool namesHome = tag == tag::StudyInstanceUID || tag == tag::SeriesInstanceUID;
        const DMDicomAttribute typed(tag, Trim(attribute.GetValue()));
        if (!namesHome || MovesImages())
            modified.SetAttributeValue(tag, IsKnown(typed) ? typed.GetValue() : ToStoredForm(tag, typed.GetValue()));
    }
    for (const auto& [tag, attribute] : modified.GetAttributes()) {
        if (HasWildcard(attribute))
            return RefuseValue(tag, platform::FormatString(text::ValueHasWildcard, {attribute.GetDisplayValue()}));
        if (!IsKnown(attribute) && !CanBeStored(attribute))
            return RefuseValue(
                tag, platform::FormatString(valueCannotBeStored,
                                            {DMPACSMetaModel::GetInstance().GetTagName(tag).value_or("value")}));
        if (tag == tag::PatientSex && !IsKnown(attribute) && !IsSex(attribute.GetValue()))
            return RefuseValue(tag, platform::LoadString(sexCannotBeStored));
        if (!IsKnown(attribute) && IsInvalidDate(attribute)) // before it is held against that of a patient
            return RefuseDate(tag);
        if (!IsKnown(attribute) && IsInvalidTime(attribute))
            return RefuseValue(tag, platform::LoadString(invalidTime));
    }

    valid = true;
    targetPatientExists = false;
    newPersonalData.RemoveAllAttributes();
    if (NeedsTargetCheck())
        CheckTarget(modified);
    else
        SetHint(1, true);
    if (!valid)
        return;
    FindDisputedTags();
    if (!valid)
        return;
    const auto study = GetValue(modified, tag::StudyInstanceUID);
    RemoveUnchangedAttributes();
    if (!study.empty() && !modified.GetAttributes().empty())
        modified.SetAttributeValue(tag::StudyInstanceUID, study); // where the images go, even if they are there
    if (valid)
        CheckDates();
}

Attributes DMQCActionEdit::GetChosenValues() const {
    Attributes chosen;
    for (const auto tag : chosenTags)
        if (const auto* const value = modified.FindAttribute(tag))
            chosen.SetAttribute(*value);
    return chosen;
}

void DMQCActionEdit::ReadSource() {
    source.RemoveAllAttributes();
    auto tags = DMPACSMetaModel::GetInstance().GetTags(level::Patient);
    tags.insert(tags.end(), {tag::StudyInstanceUID, tag::StudyDate});
    for (const auto tag : tags)
        source.SetAttributeValue(tag, GetStoredValue(GetFirstSource(), tag));
}

std::string DMQCActionEdit::GetSourceValue(std::uint32_t tag) const {
    const auto* known = source.FindAttribute(tag);
    return known ? known->GetValue() : GetStoredValue(GetFirstSource(), tag);
}

bool DMQCActionEdit::HasNoPatientId() const {
    return GetSourceValue(tag::PatientID).empty();
}

std::string DMQCActionEdit::GetNewValue(std::uint32_t tag) const {
    return GetNewValue(modified, tag);
}

std::string DMQCActionEdit::GetNewValue(const Attributes& values, std::uint32_t tag) const {
    return values.HasAttribute(tag) ? GetValue(values, tag) : GetSourceValue(tag);
}

// The archive has it already.
bool DMQCActionEdit::IsKnown(const DMDicomAttribute& value) const {
    return value.GetValue() == GetSourceValue(value.GetTag()) || value.GetValue() == GetValue(target, value.GetTag());
}

// What the archive holds may have them; only what is searched for, or comes from the user, must not.
bool DMQCActionEdit::HasWildcard(const DMDicomAttribute& value) const {
    const auto tag = value.GetTag();
    const bool isKey = tag == tag::PatientID || tag == tag::AccessionNumber;
    return (isKey || !IsKnown(value)) && value.GetValue().find_first_of("*?") != std::string::npos;
}

bool DMQCActionEdit::NeedsTargetCheck() const {
    if (GetLevel() == level::Patient && !modified.HasAttribute(tag::PatientID))
        throw DMException(DMBasicErrorCode::OBJECT_NOT_INITIALISED, "No patient ID in modified found.\n");
    if (IsNew(modified, tag::PatientID)) // somebody else may have it
        return true;
    const auto accessionNumber = GetValue(modified, tag::AccessionNumber);
    return GetLevel() == level::Study && !accessionNumber.empty() &&
           accessionNumber != GetSourceValue(tag::AccessionNumber);
}

void DMQCActionEdit::CheckTarget(Attributes& values) {
    if (!values.HasAttribute(tag::PatientID))
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "No patient ID in modified attributes.\n");
    const auto patientId = GetValue(values, tag::PatientID);
    if (patientId.empty())
        return RefuseValue(tag::PatientID, platform::LoadString(text::TargetWithoutPatientID));
    // Accession numbers belong to studies: a patient's studies keep theirs.
    const auto accessionNumber = GetLevel() == level::Patient ? "" : GetValue(values, tag::AccessionNumber);
    try {
        const auto studies = FindStudies(tag::PatientID, patientId);
        targetPatientExists = !studies.empty();
        const auto other = std::ranges::find_if(studies, [&](auto& study) { return !IsSamePatient(study, values); });
        if (other != studies.end())
            return Refuse(platform::FormatString(text::PatientDoesNotMatch, {patientId}) +
                          "\nThe archive has: " + DescribePatient(*other));
        const auto* const study = ChooseStudy(studies, accessionNumber, values);
        if (const auto owner = study ? std::nullopt : FindOtherOwner(accessionNumber, patientId))
            return Refuse(targetPatientExists
                              ? platform::FormatString(text::StudyOfAnotherPatient, {patientId, accessionNumber})
                              : platform::FormatString(text::StudyOfKnownPatient, {accessionNumber, *owner}));
        TakeNameAsWritten(studies, values);
        values.RemoveAttribute(tag::StudyInstanceUID);
        if (study && MovesImages())
            values.SetAttributeValue(tag::StudyInstanceUID, GetValue(*study, tag::StudyInstanceUID));
        const bool hadOrder = !HasNoPatientId(); // else what is told of him was typed for him
        if (MayBeForAnotherPerson() && hadOrder && IsForAnotherPerson(values)) {
            newPersonalData = FindPersonalData(studies, values);
            for (const auto& [tag, attribute] : newPersonalData.GetAttributes())
                values.SetAttribute(attribute);
        }
        valid = true;
        SetHint(study ? level::Study : level::Patient, !targetPatientExists);
    } catch (const DMException& exception) {
        RefuseUnknown(exception);
    }
}

// A search that has failed does not mean that there is no such patient.
void DMQCActionEdit::RefuseUnknown(const DMException& searchFailure) {
    Refuse(platform::LoadString(text::ArchiveSearchFailed) + '\n' + searchFailure.GetDescription());
}

bool DMQCActionEdit::IsNew(const Attributes& values, std::uint32_t tag) const {
    return values.HasAttribute(tag) && GetValue(values, tag) != GetSourceValue(tag);
}

// Studies of one patient ID that tell of different people are no place for anybody.
bool DMQCActionEdit::IsSamePatient(const Attributes& study, const Attributes& values) const {
    const auto isNew = [&](auto tag) { return IsNew(values, tag); };
    if (AreSourcesArchived() && !isNew(tag::PatientID) && std::ranges::none_of(identityTags, isNew))
        return true; // they stay where they are
    return std::ranges::all_of(identityTags, [&](auto tag) {
        const auto known = GetValue(study, tag), present = GetNewValue(values, tag);
        return !study.HasAttribute(tag) || known == present ||
               (tag == tag::PatientName && IsNameAsFarAsKept(platform::ToUpper(known), platform::ToUpper(present)));
    });
}

// "BRANDT^HELGA" comes to the studies of "Brandt^Helga" under the name that they have.
void DMQCActionEdit::TakeNameAsWritten(const std::vector<Attributes>& studies, Attributes& values) const {
    if (!MovesImages() && !IsNew(values, tag::PatientID))
        return;
    const auto name = GetNewValue(values, tag::PatientName);
    const auto hasName = [&](const auto& study) { return GetValue(study, tag::PatientName) == name; };
    const auto isSimilar = [&](const auto& study) {
        return AreSameInCapitals(GetValue(study, tag::PatientName), name);
    };
    const auto similar = std::ranges::find_if(studies, isSimilar);
    if (similar != studies.end() && std::ranges::none_of(studies, hasName))
        values.SetAttributeValue(tag::PatientName, GetValue(*similar, tag::PatientName));
}

// Else the images stay with their patient, whose data are corrected.
bool DMQCActionEdit::IsForAnotherPerson(const Attributes& values) const {
    return AreSourcesArchived() && (MovesImages() || targetPatientExists) && IsNew(values, tag::PatientID) &&
           std::ranges::any_of(identityTags, [&](auto tag) {
               return IsNew(values, tag) && !AreSameInCapitals(GetValue(values, tag), GetSourceValue(tag));
           });
}

std::string DMQCActionEdit::DescribeOrderOfAnotherPerson() const {
    const auto differs = [&](std::uint32_t tag) { // as far as both tell it
        const auto ordered = GetValue(target, tag), own = GetSourceValue(tag);
        return !ordered.empty() && !own.empty() && !AreSameInCapitals(ordered, own);
    };
    const bool takesOrder = !MovesImages() && IsModified(tag::AccessionNumber) &&
                            GetNewValue(tag::AccessionNumber) == GetValue(target, tag::AccessionNumber);
    return takesOrder && differs(tag::PatientID) && std::ranges::any_of(identityTags, differs)
               ? "\nThe order is that of another patient: " + DescribePatient(target) + ". The study stays with " +
                     DescribePatient(source) + "."
               : "";
}

// All images that the action reaches are known, and have none.
bool DMQCActionEdit::IsAbsent(std::uint32_t tag) const {
    return MovesImages() && std::ranges::all_of(GetSources(), [=](const DMImage* image) {
               return image->IsLoaded() && GetStoredValue(*image, tag).empty();
           });
}

// What the other person's studies tell, and nothing of the former one. When a whole patient comes to the studies that
// he has under another ID, only his allergies are theirs.
Attributes DMQCActionEdit::FindPersonalData(const std::vector<Attributes>& studies, const Attributes& values) const {
    Attributes found;
    for (const auto& [tag, name] : personalData) {
        if (!MovesImages() && tag != tag::Allergies)
            continue;
        const auto value = IsNew(values, tag) ? GetValue(values, tag) : CollectValues(studies, tag);
        if (!value.empty() || !IsAbsent(tag)) // an archive adds what it is told, also an empty value
            found.SetAttributeValue(tag, value);
    }
    return found;
}

// Of those with the accession number the one that the user has found, else the images' own, else one of their day: old
// images would be read as new ones. Null: they become a study of their own.
const Attributes* DMQCActionEdit::ChooseStudy(const std::vector<Attributes>& studies,
                                              const std::string& accessionNumber, const Attributes& values) const {
    const auto found = GetValue(values, tag::StudyInstanceUID), own = GetSourceValue(tag::StudyInstanceUID);
    const bool isOneStudy = std::ranges::all_of(
        GetSources(), [&](const DMImage* image) { return GetStoredValue(*image, tag::StudyInstanceUID) == own; });
    const auto rank = [&](const Attributes& study) {
        const auto uid = GetValue(study, tag::StudyInstanceUID);
        if (GetValue(study, tag::AccessionNumber) != accessionNumber)
            return 0;
        if (!found.empty() && uid == found)
            return 3;
        if (uid == own && isOneStudy && (!accessionNumber.empty() || !IsNew(values, tag::StudyDate)))
            return 2;
        const bool isOfDay = GetValue(study, tag::StudyDate) == GetNewValue(values, tag::StudyDate);
        return !accessionNumber.empty() && isOfDay ? 1 : 0;
    };
    const auto best = std::ranges::max_element(studies, {}, rank);
    if (GetLevel() == level::Patient || best == studies.end() || rank(*best) == 0)
        return nullptr;
    if (GetValue(*best, tag::StudyInstanceUID).empty())
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "No Study instance UID in the study.\n");
    return &*best;
}

std::optional<std::string> DMQCActionEdit::FindOtherOwner(const std::string& accessionNumber,
                                                          const std::string& patientId) const {
    if (accessionNumber.empty())
        return std::nullopt;
    std::set<std::string> own;
    if (const auto* patient = AreSourcesArchived() ? GetFirstSource().GetAncestor(level::Patient) : nullptr)
        for (const auto& study : patient->GetChildren())
            own.insert(GetStoredValue(*study, tag::AccessionNumber));
    for (const auto& study : FindStudies(tag::AccessionNumber, accessionNumber))
        if (!own.contains(GetValue(study, tag::AccessionNumber)) && GetValue(study, tag::PatientID) != patientId)
            return GetValue(study, tag::PatientID);
    return std::nullopt;
}

// Of several studies without a patient ID nobody knows whether they are of one person.
std::vector<Attributes> DMQCActionEdit::FindStudiesOfPatient() const {
    const auto key = HasNoPatientId() ? tag::StudyInstanceUID : tag::PatientID;
    return FindStudies(key, GetSourceValue(key));
}

std::set<std::string> DMQCActionEdit::FindOtherNamesInImages() const {
    if (!AreSourcesArchived())
        return {};
    auto* const patient = GetLevel() == level::Patient ? GetFirstSource().GetAncestor(level::Patient) : nullptr;
    std::set<std::string> names;
    const auto add = [&](const DMDicomTreeElement* element) {
        const auto& image = dynamic_cast<const DMImage&>(*element);
        const std::string name = image.FindNameOfOtherPatient();
        if (name.empty())
            return;
        const std::string id = image.GetDataset()->FindValue(tag::PatientID).value_or("");
        if (!patient || id.empty() || id == GetSourceValue(tag::PatientID)) // a change of the patient goes by his ID
            names.insert(name);
    };
    if (patient)
        std::ranges::for_each(patient->GetDescendants(level::Image), add);
    else
        std::ranges::for_each(GetSources(), add);
    for (const auto* const image : GetImagesOfPatient()) {
        const std::string name = GetStoredValue(*image, tag::PatientName);
        if (!name.empty() && !IsUnderOtherId(*image) && !DoNamesAgree(name, GetSourceValue(tag::PatientName)))
            names.insert(name);
    }
    return names;
}

bool DMQCActionEdit::IsUnderOtherId(const Attributes& answer) const {
    const std::string id = GetValue(answer, tag::PatientID); // which not all archives tell
    return !id.empty() && id != GetSourceValue(tag::PatientID);
}

// Archives change a patient by his ID. Images that came under a provisional one after he was corrected, and all of
// somebody without an ID, get the new data on their way into a study: their own.
void DMQCActionEdit::ListImagesOfPatient(const std::string& study) {
    auto found = std::make_unique<DMDicomTreeElement>(level::WorkList);
    FlatQueryAndWait(*found,
                     {tag::SOPInstanceUID, tag::SeriesInstanceUID, tag::StudyInstanceUID, tag::NumberOfFrames,
                      tag::PatientID, tag::PatientName, tag::PatientBirthDate, tag::PatientSex},
                     GetArchiveLocation(),
                     DMSearchFilter("", {DMDicomAttribute(tag::StudyInstanceUID, study),
                                         DMDicomAttribute(tag::QueryRetrieveLevel, "IMAGE")}));
    const auto& images = found->GetChildren();
    std::map<std::string, std::size_t> others;
    for (const auto& image : images)
        if (IsUnderOtherId(*image))
            ++others[DescribePatient(*image)];
    if (!others.empty()) {
        const auto owners = FindStudies(tag::StudyInstanceUID, study);
        const auto stranger = std::ranges::find_if(owners, [this](auto& owner) { return IsUnderOtherId(owner); });
        if (stranger != owners.end()) { // whose late images are under this ID
            others = {};
            found->RemoveChildren([this](const auto& image) { return IsUnderOtherId(image); });
            remarks += '\n' + std::to_string(images.size()) + " of them came into a study of " +
                       DescribePatient(*stranger) + ". If they are his, cancel, and correct him first.";
        }
    }
    for (const auto& [person, count] : others)
        remarks += '\n' + std::to_string(count) + " of them came for " + person +
                   ". If that is somebody else, cancel, and move them away first.";
    std::size_t count = 0;
    for (const auto& image : images)
        if (HasNoPatientId() || IsUnderOtherId(*image)) {
            if (count++ % mostImages == 0)
                listsByStudy.emplace_back(study, "");
            listsByStudy.back().second += GetStoredValue(*image, tag::SOPInstanceUID) + '\\';
        }
    studiesOfPatient.push_back(std::move(found));
}

std::vector<DMDicomTreeElement*> DMQCActionEdit::GetImagesOfPatient() const {
    std::vector<DMDicomTreeElement*> images;
    for (const auto& study : studiesOfPatient)
        for (const auto& image : study->GetChildren())
            images.push_back(image.get());
    return images;
}

// The studies of one patient may tell differently who he is, or his images. All of them get what the user sees and
// confirms.
void DMQCActionEdit::FindDisputedTags() {
    disputedTags.clear();
    studiesOfPatient.clear();
    remarks.clear();
    presentValues.RemoveAllAttributes();
    hasImagesOfOthers = false;
    if (GetLevel() != level::Patient) {
        FindValuesOfOthers();
        if (!MovesImages())
            return;
    }
    const auto compare = [&](std::uint32_t tag, const std::string& other) {
        const std::string known = GetSourceValue(tag);
        if (!known.empty() && !other.empty() && known != other && // not all archives tell them all
            !(tag == tag::PatientName && IsNameAsFarAsKept(other, known)))
            disputedTags.insert(tag);
    };
    const auto findDisputes = [&](const Attributes& answer) {
        for (const auto tag : identityTags)
            compare(tag, GetValue(answer, tag));
    };
    if (!AreSourcesArchived()) // the directory of a disc may take several people without an ID for one
        for (const auto* const image : GetSources())
            for (const auto tag : identityTags)
                compare(tag, GetStoredValue(*image, tag));
    try {
        const auto studies = MovesImages() ? std::vector<Attributes>() : FindStudiesOfPatient();
        for (const auto& study : studies) {
            ListImagesOfPatient(GetValue(study, tag::StudyInstanceUID));
            findDisputes(study);
            for (const auto& image : studiesOfPatient.back()->GetChildren())
                findDisputes(*image);
        }
    } catch (const DMException& exception) {
        return RefuseUnknown(exception);
    }
    hasImagesOfOthers = (!HasNoPatientId() && !listsByStudy.empty()) || !FindOtherNamesInImages().empty();
}

// What the archive lists otherwise than the user sees it a colleague has corrected since: it stays. A device that still
// sends does not know what was corrected here: its images have the former description, though the archive lists the new
// one. Selected images may well differ.
void DMQCActionEdit::FindValuesOfOthers() {
    const auto getLevel = [](auto tag) {
        return DMPACSMetaModel::GetInstance().FindLevelOfTag(tag).value_or(level::Patient);
    };
    std::vector<std::uint32_t> tags;
    for (const auto& [tag, attribute] : modified.GetAttributes())
        if (getLevel(tag) < level::Patient)
            tags.push_back(tag);
    if (GetLevel() == level::Image || tags.empty() || !AreSourcesArchived())
        return;
    const bool isSeries = GetLevel() == level::Series;
    const std::string uid = isSeries ? GetSourceValue(tag::SeriesInstanceUID) : "";
    const auto find = [&](const char* queryLevel, const std::string& seriesUid) {
        return Find({DMDicomAttribute(tag::StudyInstanceUID, GetSourceValue(tag::StudyInstanceUID)),
                     DMDicomAttribute(tag::SeriesInstanceUID, seriesUid),
                     DMDicomAttribute(tag::QueryRetrieveLevel, queryLevel)},
                    tags);
    };
    std::vector<Attributes> studies, series, images;
    try {
        studies = find("STUDY", "");
        if (isSeries)
            series = find("SERIES", uid);
        if (!MovesImages())
            images = find("IMAGE", uid);
    } catch (const DMException& exception) { // what the user has changed can be written all the same
        LogException(LogLevel::Warn, exception);
    }
    const auto findOther = [this](const std::vector<Attributes>& answers, std::uint32_t tag) {
        return std::ranges::find_if(answers, [&](const auto& answer) {
            const auto present = GetValue(answer, tag);
            return !present.empty() && DescribeCorrection(tag, GetSourceValue(tag), present).has_value();
        });
    };
    for (const auto tag : tags) {
        const auto& listed = getLevel(tag) == level::Series ? series : studies;
        if (const auto other = findOther(listed, tag); other != listed.end())
            presentValues.SetAttributeValue(tag, GetValue(*other, tag));
        else if (!GetSourceValue(tag).empty() && findOther(images, tag) != images.end())
            disputedTags.insert(tag);
    }
}

void DMQCActionEdit::RemoveUnchangedAttributes() {
    const auto values = std::exchange(modified, {});
    for (const auto& [tag, attribute] : values.GetAttributes()) {
        const auto old = GetSourceValue(tag);
        const bool tellsWho = std::ranges::find(identityTags, tag) != std::end(identityTags);
        const bool isWritten = disputedTags.contains(tag) || (hasImagesOfOthers && tellsWho && !old.empty());
        if (attribute.GetValue() == old && !isWritten)
            continue;
        modified.AddAttribute(attribute);
        logText += platform::FormatString(text::ChangeTagRequest, {ToHex(tag), old, attribute.GetValue()});
    }
    if (modified.GetAttributes().empty())
        Refuse(platform::LoadString(text::NoAttributesChanged));
}

void DMQCActionEdit::RefuseValue(std::uint32_t tag, const std::string& reason) {
    refusedTag = tag;
    Refuse(reason);
}

void DMQCActionEdit::RefuseDate(std::uint32_t tag) {
    RefuseValue(tag, platform::FormatString(text::InvalidDicomDate,
                                            {DMPACSMetaModel::GetInstance().GetTagName(tag).value_or("date")}));
}

void DMQCActionEdit::CheckDates() {
    for (const auto& [tag, attribute] : modified.GetAttributes())
        if (IsInvalidDate(attribute))
            return RefuseDate(tag);
    if (GetLevel() == level::Patient)
        return CheckStudiesOfPatient();
    if (!IsModified(tag::StudyDate) && !IsModified(tag::PatientBirthDate) && !IsModified(tag::PatientAge))
        return;
    if (GetValue(source, tag::PatientBirthDate).empty() && !IsModified(tag::PatientBirthDate))
        return; // the age tells all that is known
    const DMDate studyDate(DMDicomAttribute(tag::StudyDate, GetNewValue(tag::StudyDate)));
    const DMDate birthDate(DMDicomAttribute(tag::PatientBirthDate, GetNewValue(tag::PatientBirthDate)));
    if (!studyDate.IsValid() || !birthDate.IsValid())
        return; // the archive holds one that is no date, which is no reason to keep the other wrong
    if (studyDate.IsEarlierThan(birthDate))
        return RefuseValue(IsModified(tag::StudyDate) ? tag::StudyDate : tag::PatientBirthDate,
                           platform::LoadString(text::StudyBeforeBirth));
    const auto age = ComputeAge(GetNewValue(tag::StudyDate));
    if (!age.GetValue().empty() && age.GetValue() != GetSourceValue(tag::PatientAge))
        modified.SetAttribute(age);
    if (IsModified(tag::PatientAge))
        logText += platform::LoadString(text::ChangeAgeRequest);
}

// Each study tells how old the patient was.
void DMQCActionEdit::CheckStudiesOfPatient() {
    if (!IsModified(tag::PatientBirthDate))
        return;
    const DMDate birthDate(*modified.FindAttribute(tag::PatientBirthDate));
    try {
        for (const auto& study : FindStudiesOfPatient()) {
            const DMDate date(DMDicomAttribute(tag::StudyDate, GetValue(study, tag::StudyDate)));
            if (!date.IsValid())
                continue;
            if (date.IsEarlierThan(birthDate))
                return RefuseValue(tag::PatientBirthDate, platform::LoadString(text::StudyBeforeBirth));
            const auto known = GetValue(study, tag::PatientAge);
            const auto age = ComputeAge(GetValue(study, tag::StudyDate)).GetValue();
            if (!known.empty() && !age.empty() && age != known)
                newAges[GetValue(study, tag::StudyInstanceUID)] = age;
        }
    } catch (const DMException& exception) {
        RefuseUnknown(exception);
    }
    if (!newAges.empty())
        logText += platform::LoadString(text::ChangeAgeRequest);
}

DMDicomAttribute DMQCActionEdit::ComputeAge(const std::string& studyDate) const {
    DMDicomAttribute age(tag::PatientAge);
    const DMDate birthDate(DMDicomAttribute(tag::PatientBirthDate, GetNewValue(tag::PatientBirthDate)));
    birthDate.ComputePatientAge(DMDate(DMDicomAttribute(tag::StudyDate, studyDate)), age);
    return age;
}

Attributes DMQCActionEdit::MakeRequest() const {
    auto request = modified;
    const auto complete = [&](std::uint32_t tag) {
        const std::string value = GetSourceValue(tag); // empty: perhaps the archive has only not told it
        if (!request.HasAttribute(tag) && !value.empty())
            request.SetAttributeValue(tag, value);
    };
    if (!request.HasAttribute(tag::PatientID)) {
        if (HasPatientData(request))
            complete(tag::PatientID);
        return request;
    }
    if (!MovesImages() && !HasNoPatientId())
        request.SetAttributeValue(tag::OtherPatientIDs, GetSourceValue(tag::PatientID));
    std::ranges::for_each(identityTags, complete);
    // All images get it, also where the first one has the same already. Weight and size are another in each study.
    for (const auto& [tag, attribute] : newPersonalData.GetAttributes())
        request.SetAttribute(attribute);
    return request;
}

void DMQCActionEdit::LogPatient() {
    AddToLog(text::ModifyPatientRequest, {GetSourceValue(tag::PatientName), GetSourceValue(tag::PatientID)});
}

void DMQCActionEdit::RunTransaction() {
    if (GetLevel() < level::Study)
        return ModifyImages();
    if (!imageLists.empty()) {
        ModifyStudy(GetSourceValue(tag::StudyInstanceUID), MakeRequest());
        return imageLists.clear();
    }
    if (!listsByStudy.empty())
        return MoveIntoOwnStudy();
    const auto [study, age] = *newAges.begin();
    Attributes request;
    request.SetAttributeValue(tag::PatientAge, age);
    ModifyStudy(study, request);
    newAges.erase(study);
}

void DMQCActionEdit::DropTransactions() {
    imageLists.clear();
    listsByStudy.clear();
    newAges.clear();
}

void DMQCActionEdit::ModifyStudy(const std::string& study, const Attributes& attributes) {
    auto request = attributes;
    request.SetAttributeValue(tag::StudyInstanceUID, study);
    AddToLog(text::ModifyStudyRequest, {study, GetArchiveLocation().GetName()});
    LogPatient();
    std::string response;
    const int status = DMLumedraWorkflow::ModifyStudy(request, GetArchiveLocation(), response);
    SetResult(status, response);
}

void DMQCActionEdit::ModifyImages() {
    auto request = MakeRequest();
    const auto& location = GetArchiveLocation();
    request.SetAttributeValue(tag::SOPInstanceUID, imageLists.back());
    AddToLog(text::ModifyImagesRequest, {imageLists.back(), GetSourceValue(tag::StudyInstanceUID), location.GetName()});
    LogPatient();
    std::string response;
    const int status = DMLumedraWorkflow::ModifyImages(request, location, response);
    SetResult(status, response);
    imageLists.pop_back();
}

void DMQCActionEdit::MoveIntoOwnStudy() {
    const auto& [study, images] = listsByStudy.back();
    const auto& location = GetArchiveLocation();
    auto request = MakeRequest();
    request.RemoveAttribute(tag::OtherPatientIDs);
    request.SetAttributeValue(tag::StudyInstanceUID, study);
    request.SetAttributeValue(tag::SOPInstanceUID, images);
    AddToLog(text::ModifyImagesRequest, {images, study, location.GetName()});
    LogPatient();
    std::string response, newStudy;
    const int status = DMLumedraWorkflow::MoveImages(request, location, response, newStudy);
    SetResult(status, response);
    listsByStudy.pop_back();
}

void DMQCActionEdit::QueryElementAndWait(DMDicomTreeElement& element, const DMPACSProfile& profile) {
    WaitForArchive([&](DMLumedraWorkflow& workflow) { workflow.QueryElement(element, profile); });
}

void DMQCActionEdit::FlatQueryAndWait(DMDicomTreeElement& element, const std::vector<std::uint32_t>& returnKeys,
                                      const DMArchiveLocation& location, const DMSearchFilter& filter) {
    WaitForArchive([&](DMLumedraWorkflow& workflow) { workflow.FlatQuery(element, returnKeys, location, &filter); });
}
