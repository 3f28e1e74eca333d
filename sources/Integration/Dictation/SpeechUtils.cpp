#include "Integration/Dictation/SpeechUtils.h"

#include "Integration/Dictation/DMDiagnosedStatus.h"
#include "Integration/Dictation/DMSpeechMessage.h"
#include "Integration/Dictation/SpeechState.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/AttributeWriter.h"
#include "LumedraDataModel/Queries/QueryPACSProfile.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandTarget.h"
#include "StudyDataModel/Hanging/DMDisplaySet.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/DMWorkList.h"

#include <QApplication>

namespace {

std::string GetText(const DMDicomTreeElement& element, std::uint32_t tag, Relatives relatives = Relatives::None) {
    return element.GetAttributeValue(tag, relatives, ValueForm::Stored).value_or("");
}

// Of a study or patient
DMSpeechPerson ReadPerson(const DMDicomTreeElement& element) {
    const auto get = [&](std::uint32_t tag) { return GetText(element, tag, Relatives::Ancestors); };
    return {get(tag::PatientID), get(tag::PatientName), get(tag::PatientBirthDate), get(tag::PatientSex)};
}

DMSpeechStudy ReadStudy(const DMDicomTreeElement& element, const DMDiagnosedStatus& diagnosedStatus) {
    const auto get = [&](std::uint32_t tag) { return GetText(element, tag, Relatives::Descendants); };
    DMSpeechStudy study{
        .studyInstanceUid = get(tag::StudyInstanceUID),
        .person = ReadPerson(element),
        .accessionNumber = get(tag::AccessionNumber),
        .modality = get(tag::Modality),
        .studyDescription = get(tag::StudyDescription),
        .bodyPart = get(tag::BodyPartExamined),
        .studyDate = get(tag::StudyDate),
        .studyTime = get(tag::StudyTime),
        .requestingPhysician = get(tag::RequestingPhysician),
        .studyStatusId = get(tag::StudyStatusID),
        .diagnosedStatus = get(diagnosedStatus.GetTag()),
    };
    study.isDiagnosed = diagnosedStatus.IsDiagnosed(study.diagnosedStatus);
    return study;
}

// None when no patient is selected, or several are: nobody knows then whom the user means.
const DMDicomTreeElement* FindSelectedPatient(DMLumedraDoc& document) {
    const auto selected = document.GetCurrentWorkList().GetSelectedChildren();
    return selected.size() == 1 ? selected.front() : nullptr;
}

// The work list may have gone on to others.
std::vector<const DMDicomTreeElement*> GetDisplayedStudies(DMLumedraDoc& document) {
    std::vector<const DMDicomTreeElement*> studies;
    if (document.AreImagesShownOrComing())
        for (const auto* displaySet :
             document.GetDisplaySets().GetAllDisplaySets(DMDisplaySetManager::Reports::Included))
            studies.push_back(displaySet->GetSeries()->GetParent());
    return studies;
}

// What the user sees is what he talks about.
bool CheckAnyIsDisplayed(const std::vector<const DMDicomTreeElement*>& studies, DMLumedraDoc& document) {
    const auto displayed = GetDisplayedStudies(document);
    if (displayed.empty() || std::ranges::find_first_of(displayed, studies) != displayed.end())
        return true;
    const auto describe = [](const DMDicomTreeElement& study) {
        return ReadPerson(study).Describe() + ", accession number " + GetText(study, tag::AccessionNumber);
    };
    DMSpeechMessage::OtherStudyDisplayed(describe(*displayed.front()), describe(*studies.front()));
    return false;
}

// A study that is listed twice is left as it is.
void ShowDiagnosed(DMLumedraDoc& document, const std::string& studyInstanceUid) {
    auto studies = document.GetWorkList().GetStudies();
    std::erase_if(studies,
                  [&](const auto* study) { return GetText(*study, tag::StudyInstanceUID) != studyInstanceUid; });
    if (studies.size() != 1)
        return;
    studies.front()->SetAttributeValue(tag::Diagnosed, "Y");
    DMDicomHint hint(level::Patient);
    document.UpdateAllViews(nullptr, hint::ElementsLoaded, &hint);
}

// An open dialog may be about what is shown, and hold parts of it.
bool IsDialogOpen() {
    return QApplication::activeModalWidget() != nullptr;
}

} // namespace

std::optional<DMSpeechPatient> SpeechUtils::CollectPatient() const {
    const auto* const selected = FindSelectedPatient(document);
    if (!selected) {
        DMSpeechMessage::NoDisplayedPatient();
        return {};
    }
    std::vector<const DMDicomTreeElement*> studies;
    for (const auto& study : selected->GetChildren())
        if (study->IsSelected() || !selected->HasSelectedChild())
            studies.push_back(study.get());
    if (studies.empty()) {
        DMSpeechMessage::NoStudiesForPatient();
        return {};
    }
    if (!CheckAnyIsDisplayed(studies, document))
        return {};

    DMSpeechPatient patient;
    const DMDiagnosedStatus diagnosedStatus;
    for (const auto* study : studies)
        patient.AddStudy(ReadStudy(*study, diagnosedStatus));
    patient.person = patient.GetStudies().front().person;
    if (const auto* const location = document.GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation())
        patient.archive = *location;
    return patient;
}

std::string SpeechUtils::DescribeSelectedPatient() const {
    const auto* const selected = FindSelectedPatient(document);
    if (!selected)
        return "";
    const auto studies = selected->GetSelectedChildren();
    return ReadPerson(studies.empty() ? *selected : *studies.front()).Describe();
}

bool SpeechUtils::IsStudySelected(const std::string& studyInstanceUid) const {
    return std::ranges::any_of(document.GetCurrentWorkList().GetSelectedStudies(), [&](const auto* study) {
        return GetText(*study, tag::StudyInstanceUID) == studyInstanceUid;
    });
}

void SpeechUtils::SetStudyDiagnosed(const DMSpeechPatient& patient, const DMSpeechStudy& study) const {
    if (!patient.archive)
        return;
    // The work list may have gone on to others since the start.
    DMDicomTreeElement patientElement(level::Patient);
    patientElement.SetAttributeValue(tag::PatientID, study.person.id);
    patientElement.SetAttributeValue(tag::PatientName, study.person.name);
    patientElement.AddChild(std::make_unique<DMDicomTreeElement>(level::Study));
    auto& element = *patientElement.GetChildren().front();
    element.SetAttributeValue(tag::StudyInstanceUID, study.studyInstanceUid);
    element.SetAttributeValue(tag::StudyDate, study.studyDate);

    DMArchiveLocation archive = *patient.archive;
    const DMPACSProfile profile("", &archive, nullptr, nullptr, DMSelectionFilter(), false, false, false);
    const auto showDiagnosed = [&document = document, uid = study.studyInstanceUid](const DMException* failure) {
        if (!failure)
            ShowDiagnosed(document, uid);
    };
    document.GetOperations().GetAttributeWriter().Store(element, tag::Diagnosed, "Y", profile, showDiagnosed);
}

void SpeechUtils::SetWorkListCommandEnabled(bool enabled) const {
    SetWorkListCommandFlag(enabled);
    platform::RunApplicationCommand(enabled ? command::MinimiseWorkList : command::HideWorkList);
}

void SpeechUtils::RefreshDisplayedStudies() const {
    if (IsDialogOpen())
        return;
    platform::RunApplicationCommand(command::CancelAllOperations);
    platform::RunApplicationCommand(command::ClearImageDisplay);
}

void SpeechUtils::RefreshWorkList() const {
    if (!IsDialogOpen() && !document.AreImagesShownOrComing())
        ::RefreshWorkList(document);
}
