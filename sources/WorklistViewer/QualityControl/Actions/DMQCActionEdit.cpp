#include "WorklistViewer/QualityControl/Actions/DMQCActionEdit.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextCase.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "WorklistViewer/QualityControl/Actions/DMDate.h"
#include "WorklistViewer/QualityControl/Actions/IsCorrected.h"
#include "WorklistViewer/QualityControl/Actions/PersonalData.h"
#include "WorklistViewer/QualityControl/Actions/TargetPatient.h"
#include "WorklistViewer/QualityControl/Actions/TypedValue.h"
#include "WorklistViewer/QualityControl/Actions/WaitForArchive.h"

#include <cstdio>
#include <set>

namespace {

using Attributes = DMQCActionEdit::Attributes;

constexpr std::size_t mostImages = 1000; // of one transaction

std::string GetValue(const Attributes& attributes, std::uint32_t tag) {
    const auto* attribute = attributes.FindAttribute(tag);
    return attribute ? attribute->GetValue() : "";
}

bool AreSameInCapitals(const std::string& one, const std::string& other) {
    return platform::ToUpper(one) == platform::ToUpper(other);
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
        if (const std::string fault = IsKnown(attribute) ? "" : FindFault(attribute); !fault.empty())
            return RefuseValue(tag, fault);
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
        const TargetPatient patient(FindStudies(tag::PatientID, patientId));
        targetPatientExists = patient.Exists();
        Attributes person;
        for (const auto tag : identityTags)
            person.SetAttributeValue(tag, GetNewValue(values, tag));
        const auto isNew = [&](auto tag) { return IsNew(values, tag); };
        const bool stays = AreSourcesArchived() && !isNew(tag::PatientID) && std::ranges::none_of(identityTags, isNew);
        if (const auto* const other = stays ? nullptr : patient.FindStudyOfOther(person))
            return Refuse(platform::FormatString(text::PatientDoesNotMatch, {patientId}) +
                          "\nThe archive has: " + DescribePatient(*other));
        const auto* const study = ChooseStudy(patient, values);
        if (const auto owner = study ? std::nullopt : FindOtherOwner(accessionNumber, patientId))
            return Refuse(targetPatientExists
                              ? platform::FormatString(text::StudyOfAnotherPatient, {patientId, accessionNumber})
                              : platform::FormatString(text::StudyOfKnownPatient, {accessionNumber, *owner}));
        if (MovesImages() || isNew(tag::PatientID))
            values.SetAttributeValue(tag::PatientName, patient.WriteName(GetNewValue(values, tag::PatientName)));
        values.RemoveAttribute(tag::StudyInstanceUID);
        if (study && MovesImages())
            values.SetAttributeValue(tag::StudyInstanceUID, GetValue(*study, tag::StudyInstanceUID));
        const bool hadOrder = !HasNoPatientId(); // else what is told of him was typed for him
        if (MayBeForAnotherPerson() && hadOrder && IsForAnotherPerson(values)) {
            newPersonalData = FindPersonalData(patient, values);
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
Attributes DMQCActionEdit::FindPersonalData(const TargetPatient& patient, const Attributes& values) const {
    Attributes found;
    for (const auto& [tag, name] : personalData) {
        if (!MovesImages() && tag != tag::Allergies)
            continue;
        const auto value = IsNew(values, tag) ? GetValue(values, tag) : patient.CollectValues(tag);
        if (!value.empty() || !IsAbsent(tag)) // an archive adds what it is told, also an empty value
            found.SetAttributeValue(tag, value);
    }
    return found;
}

// As far as the images are of one study. A patient's studies stay as they are.
const Attributes* DMQCActionEdit::ChooseStudy(const TargetPatient& patient, const Attributes& values) const {
    if (GetLevel() == level::Patient)
        return nullptr;
    const auto own = GetSourceValue(tag::StudyInstanceUID);
    const bool isOneStudy = std::ranges::all_of(
        GetSources(), [&](const DMImage* image) { return GetStoredValue(*image, tag::StudyInstanceUID) == own; });
    return patient.ChooseStudy({.accessionNumber = GetValue(values, tag::AccessionNumber),
                                .date = GetNewValue(values, tag::StudyDate),
                                .foundStudy = GetValue(values, tag::StudyInstanceUID),
                                .ownStudy = isOneStudy ? own : ""});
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
    names.merge(patientImages.FindOtherNames());
    return names;
}

void DMQCActionEdit::AddImagesOfPatient(const std::string& study) {
    auto found = std::make_unique<DMDicomTreeElement>(level::WorkList);
    FlatQueryAndWait(*found,
                     {tag::SOPInstanceUID, tag::SeriesInstanceUID, tag::StudyInstanceUID, tag::NumberOfFrames,
                      tag::PatientID, tag::PatientName, tag::PatientBirthDate, tag::PatientSex},
                     GetArchiveLocation(),
                     DMSearchFilter("", {DMDicomAttribute(tag::StudyInstanceUID, study),
                                         DMDicomAttribute(tag::QueryRetrieveLevel, "IMAGE")}));
    patientImages.Add(std::move(found), [&] { return FindStudies(tag::StudyInstanceUID, study); });
}

// Archives change a patient by his ID. Images that came under a provisional one after he was corrected, and all of
// somebody without an ID, get the new data on their way into a study: their own.
void DMQCActionEdit::ListImagesBeyondId() {
    std::size_t count = 0;
    for (const auto* const image : patientImages.FindBeyondId()) {
        const std::string study = GetStoredValue(*image, tag::StudyInstanceUID);
        if (listsByStudy.empty() || listsByStudy.back().first != study || count == mostImages) {
            listsByStudy.emplace_back(study, "");
            count = 0;
        }
        listsByStudy.back().second += GetStoredValue(*image, tag::SOPInstanceUID) + '\\';
        ++count;
    }
}

// The studies of one patient may tell differently who he is, or his images. All of them get what the user sees and
// confirms.
void DMQCActionEdit::FindDisputedTags() {
    disputedTags.clear();
    patientImages = PatientImages(GetSourceValue(tag::PatientID), GetSourceValue(tag::PatientName));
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
            AddImagesOfPatient(GetValue(study, tag::StudyInstanceUID));
            findDisputes(study);
        }
        for (const auto* const image : patientImages.GetAll())
            findDisputes(*image);
        ListImagesBeyondId();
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
        return std::ranges::find_if(
            answers, [&](const auto& answer) { return IsCorrected(tag, GetSourceValue(tag), GetValue(answer, tag)); });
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

void DMQCActionEdit::CheckDates() {
    for (const auto& [tag, attribute] : modified.GetAttributes())
        if (const std::string fault = FindFaultOfDate(attribute); !fault.empty())
            return RefuseValue(tag, fault);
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
