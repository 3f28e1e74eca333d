#include "WorklistViewer/QualityControl/Actions/DMQCAction.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfile.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "WorklistViewer/QualityControl/Actions/PersonalData.h"
#include "WorklistViewer/QualityControl/Actions/WaitForArchive.h"
#include "WorklistViewer/QualityControl/DMQualityControlSession.h"

#include <algorithm>
#include <cstdlib>
#include <set>

namespace {

DMImage& ToImage(DMDicomTreeElement* element) {
    if (auto* image = dynamic_cast<DMImage*>(element))
        return *image;
    throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Image is invalid.\n");
}

DMQCAction::Images FindImages(DMImage& image, int actionLevel) {
    if (actionLevel == level::Patient)
        return {&image};
    if (actionLevel <= level::Image || actionLevel > level::Patient)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "QC level is out of range for modifications.\n");
    auto* ancestor = image.GetAncestor(actionLevel);
    if (!ancestor)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Ancestor is invalid.\n");
    DMQCAction::Images images;
    for (auto* element : ancestor->GetDescendants(level::Image))
        images.push_back(&ToImage(element));
    return images;
}

std::string GetValue(const DMDicomAttributesContainer& attributes, std::uint32_t tag) {
    const auto* const attribute = attributes.FindAttribute(tag);
    return attribute ? attribute->GetValue() : "";
}

// In which the archive has the patient's names, when it does not tell: the list knows once an image has told it, and
// each of his images that is loaded.
std::string FindCharacterSet(DMImage& source) {
    std::string characterSet = source.FindMissingCharacterSet();
    if (!characterSet.empty())
        return characterSet;
    auto* const patient = source.GetAncestor(level::Patient);
    for (auto* const element :
         patient ? patient->GetDescendants(level::Image) : std::vector<DMDicomTreeElement*>{&source})
        if (const auto* const image = dynamic_cast<DMImage&>(*element).GetDataset())
            if (image->FindString(tag::SpecificCharacterSet, characterSet) == DMBasicErrorCode::SUCCESS)
                break;
    return characterSet;
}

std::string Describe(const DMException& exception) {
    std::string reason = exception.GetDescription();
    if (exception.GetErrorCode() == DMDicomErrorCode::USER_CANCELLED)
        return platform::LoadString(text::ArchiveNotAwaited) + reason;
    reason.erase(reason.find_last_not_of(". \n") + 1); // it stands in the middle of a sentence
    return platform::FormatString(text::QualityControlFailed, {reason});
}

} // namespace

std::string GetStoredValue(const DMDicomTreeElement& image, std::uint32_t tag) {
    return image.GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
}

DMQCAction::DMQCAction(const std::string& description, const DMArchiveLocation& location, DMImage& image, int level)
    : DMReversableCommand(description), location(location), actionLevel(level) {
    for (auto* found : FindImages(image, level))
        sources.emplace_back(found);
}

DMQCAction::DMQCAction(const std::string& description, const DMArchiveLocation& location, const Images& images)
    : DMReversableCommand(description),
      sources(images.begin(), images.end()),
      location(location),
      actionLevel(level::Image) {}

void DMQCAction::Execute() {
    EnsureValid();
    if (GetTransactionCount() == 0)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "There are no transactions left.\n");
    SetResult(0, "");
    GetQualityControlSession().CountChange();
    try {
        RunTransaction();
    } catch (const DMException& exception) {
        const auto message = Describe(exception);
        failedTransactionCount += GetTransactionCount();
        DropTransactions();
        LogOutcome(message + '\n');
        throw DMException(exception.GetErrorCode(), message);
    }
    WriteAuditRecord();
}

void DMQCAction::EnsureValid() const {
    if (!IsValid())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Action cannot be performed:\n" + hint);
}

DMQCAction::Images DMQCAction::GetSources() const {
    Images images;
    for (const auto& source : sources) {
        images.push_back(source.Get());
        if (!images.back())
            throw DMException(DMBasicErrorCode::POINTER_INVALID, "Image is invalid.\n");
    }
    return images;
}

DMImage& DMQCAction::GetFirstSource() const {
    if (sources.empty())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "There are no source images.\n");
    if (auto* image = sources.front().Get())
        return *image;
    throw DMException(DMBasicErrorCode::POINTER_INVALID, "The source image is invalid.\n");
}

DMQCAction::Images DMQCAction::PrepareImageList() {
    if (actionLevel > level::Image)
        AddImagesOfArchive();
    return GetSources();
}

void DMQCAction::FindArchivedImages(DMWorkList& found) const {
    const auto study = GetStoredValue(GetFirstSource(), tag::StudyInstanceUID);
    if (study.empty())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Image has no study instance UID.\n");
    DMArchiveLocation archive(location);
    DMSearchFilter filter("TempSearchFilter", {DMDicomAttribute(tag::StudyInstanceUID, study)}, false);
    const bool isAboutStudy = actionLevel < level::Patient; // else whoever has it is asked for all that he has
    const DMPACSProfile profile("tempPacsProfile", &archive, &filter, nullptr,
                                DMSelectionFilter(SelectionType::Element), false, true, isAboutStudy);
    WaitForArchive([&](DMLumedraWorkflow& workflow) { workflow.QueryElement(found, profile); });
}

void DMQCAction::AddImagesOfArchive() {
    const DMImage& image = GetFirstSource();
    FindArchivedImages(archivedImages);
    const auto found = archivedImages.GetImages();
    if (found.empty())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "No images found.\n");
    std::set<std::string> known;
    for (const DMImage* const source : GetSources())
        known.insert(GetStoredValue(*source, tag::SOPInstanceUID));
    const auto key = DMPACSMetaModel::GetUniqueKeyTag(actionLevel);
    for (auto* const element : found) {
        if (GetStoredValue(*element, tag::PatientID) != GetStoredValue(image, tag::PatientID))
            throw DMException(DMBasicErrorCode::OBJECT_INVALID, "The study belongs to another patient by now.\n");
        if (GetStoredValue(*element, key) == GetStoredValue(image, key) &&
            known.insert(GetStoredValue(*element, tag::SOPInstanceUID)).second)
            sources.emplace_back(&ToImage(element));
    }
    const auto getPlace = [](const auto& source) {
        return std::pair(GetStoredValue(*source.Get(), tag::SeriesInstanceUID),
                         std::atoi(GetStoredValue(*source.Get(), tag::InstanceNumber).c_str()));
    };
    // After the one that the user has chosen. What ends half way shall not leave gaps all over a stack.
    std::ranges::stable_sort(sources.begin() + 1, sources.end(), {}, getPlace);
}

std::vector<DMDicomAttributesContainer> DMQCAction::Find(const std::vector<DMDicomAttribute>& conditions,
                                                         const std::vector<std::uint32_t>& keys) const {
    DMDicomTreeElement found(level::WorkList);
    const DMSearchFilter filter("TargetCheck", conditions, false);
    WaitForArchive([&](DMLumedraWorkflow& workflow) { workflow.FlatQuery(found, keys, location, &filter); });
    const std::string characterSet = FindCharacterSet(GetFirstSource());
    std::vector<DMDicomAttributesContainer> answers;
    for (const auto& answer : found.GetChildren()) {
        answer->ReadTextsAnew(characterSet);
        answers.push_back(*answer);
    }
    return answers;
}

std::vector<DMDicomAttributesContainer> DMQCAction::FindStudies(std::uint32_t tag, const std::string& value) const {
    auto studies = Find({DMDicomAttribute(tag, value)},
                        {tag::PatientID, tag::PatientName, tag::PatientBirthDate, tag::PatientSex, tag::PatientAge,
                         tag::Allergies, tag::MedicalAlerts, tag::StudyDate, tag::StudyTime, tag::StudyDescription,
                         tag::AccessionNumber, tag::StudyInstanceUID});
    std::erase_if(studies, [&](const auto& study) { // some archives search by the beginning
        const std::string told = GetValue(study, tag);
        return told.size() > value.size() && told.starts_with(value);
    });
    return studies;
}

std::string DMQCAction::DescribePatient(const DMDicomAttributesContainer& study) {
    const std::string values[] = {study.GetAttributeDisplayValue(tag::PatientName).value_or(""),
                                  FormatDicomDate(GetValue(study, tag::PatientBirthDate)),
                                  GetValue(study, tag::PatientSex)};
    std::string text;
    for (const auto& value : values)
        if (!value.empty())
            text += value + ", ";
    return text + "ID " + GetValue(study, tag::PatientID);
}

// Another workstation has corrected the patient since. Who changes him now would write the old values back.
bool DMQCAction::IsShownAsBefore(const DMDicomAttributesContainer& study) const {
    constexpr std::uint32_t identity[] = {tag::PatientName, tag::PatientBirthDate, tag::PatientSex};
    for (const auto* const image : GetSources()) {
        const auto* const shown = image->GetAncestor(level::Study);
        if (!shown || GetStoredValue(*shown, tag::StudyInstanceUID) != GetValue(study, tag::StudyInstanceUID))
            continue;
        return std::ranges::any_of(identity, [&](const auto tag) {
            const std::string known = GetStoredValue(*shown, tag), present = GetValue(study, tag);
            return !known.empty() && !present.empty() && known != present; // not all archives tell them all
        });
    }
    return false;
}

DMQCAction::Owners DMQCAction::FindOwners() const {
    Owners owners;
    if (!AreSourcesArchived())
        return owners;
    std::set<std::string> ownStudies;
    for (const auto* const image : GetSources())
        ownStudies.insert(GetStoredValue(*image, tag::StudyInstanceUID));
    const auto patientId = GetStoredValue(GetFirstSource(), tag::PatientID);
    bool isOutdated = false;
    const auto add = [&](std::uint32_t tag, const std::string& value) {
        for (const auto& study : FindStudies(tag, value)) {
            const auto uid = GetValue(study, tag::StudyInstanceUID);
            isOutdated |= IsShownAsBefore(study);
            if (GetValue(study, tag::PatientID) == patientId &&
                (actionLevel == level::Patient || ownStudies.contains(uid)))
                owners[uid] = DescribePatient(study);
        }
    };
    if (!patientId.empty())
        add(tag::PatientID, patientId);
    else // which to the archive means any patient
        for (const auto& study : ownStudies)
            add(tag::StudyInstanceUID, study);
    return isOutdated ? Owners() : owners;
}

void DMQCAction::LogOutcome(const std::string& text) {
    logText += text;
    WriteAuditRecord();
}

void DMQCAction::LogFailure(const std::string& text) {
    ++failedTransactionCount;
    LogOutcome(text);
}

void DMQCAction::LoadHint(unsigned stringId, std::initializer_list<std::string_view> values) {
    if (!platform::FindString(stringId))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Failed to load the requested resource");
    hint = platform::FormatString(stringId, values);
}

void DMQCAction::Refuse(const std::string& reason) {
    hint = reason;
    valid = false;
}

void DMQCAction::AddToLog(unsigned stringId, std::initializer_list<std::string_view> values) {
    logText.insert(0, platform::FormatString(stringId, values));
}

void DMQCAction::SetResult(int status, const std::string& id) {
    requestStatus = status;
    transactionId = id;
}

void DMQCAction::WriteAuditRecord() {
    const auto user = GetQualityControlSession().GetUserName();
    LogTrace(LogLevel::Audit, DMTrace("User " + user + " performed following action:\n" + logText));
    logText.clear();
}
