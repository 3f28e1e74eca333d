#include "Integration/Dictation/DMSelectionQvarn.h"

#include "Integration/Dictation/DMQvarnSpeechDlg.h"
#include "Integration/Dictation/DMSpeechMessage.h"
#include "Platform/Texts/TextCase.h"

#include <QString>

namespace {

std::string Trim(const std::string& text) {
    return QString::fromStdString(text).trimmed().toStdString();
}

} // namespace

// The first part of the order stands for all of it.
std::string DMSelectionQvarn::GetAccessionNumber() const {
    const auto isFirstPart = [](const DMSpeechStudy& study) {
        const auto dot = study.accessionNumber.rfind('.');
        return dot != std::string::npos && study.accessionNumber.substr(dot) == ".1";
    };
    const auto found = std::ranges::find_if(chosenStudies, isFirstPart);
    return found == chosenStudies.end() ? DMSelection::GetAccessionNumber() : found->accessionNumber;
}

bool DMSelectionQvarn::ChooseStudies() {
    return CheckPatient() && ChooseAllStudies() && CheckStudyStatus();
}

bool DMSelectionQvarn::ChooseAllStudies() {
    chosenStudies = patient.GetStudies();
    return selectionRequested ? SelectWithDialog() : CheckSameAccessionNumber();
}

bool DMSelectionQvarn::CheckSameAccessionNumber() {
    const std::string& first = chosenStudies.front().accessionNumber;
    const bool areSame = std::ranges::all_of(chosenStudies, [&](const DMSpeechStudy& study) {
        return GetAccNumberRule().IsEqual(first, study.accessionNumber);
    });
    return areSame || SelectWithDialog();
}

bool DMSelectionQvarn::SelectWithDialog() {
    DMQvarnSpeechDlg dialog(patient);
    if (dialog.DoModal() != platform::IDOK)
        return false;
    chosenStudies = patient.GetStudies();
    std::erase_if(chosenStudies, [&](const DMSpeechStudy& study) {
        return !GetAccNumberRule().IsEqual(dialog.GetChosenStudy().accessionNumber, study.accessionNumber);
    });
    return true;
}

const DMAccNumber& DMSelectionQvarn::GetAccNumberRule() const {
    static const DMDottedAccNumber rule;
    return rule;
}

bool DMSelectionQvarn::CheckStudyStatus() const {
    const auto isUnverified = [this](const char* status) { return AllChosenHaveStatus(status); };
    if (std::ranges::any_of(chosenStudies, &std::string::empty, &DMSpeechStudy::accessionNumber))
        DMSpeechMessage::EmptyAccessionNumbers();
    else if (!AllChosenHaveDiagnosedStatus(Trim(chosenStudies.front().diagnosedStatus)))
        DMSpeechMessage::ConflictingDiagnosedStatus();
    else if (std::ranges::any_of(std::array{"CREATED", "SCHEDULED", "STARTED", "COMPLETED"}, isUnverified))
        DMSpeechMessage::StudiesNotVerified();
    else if (AllChosenHaveStatus("FAILED"))
        DMSpeechMessage::VerificationFailed();
    else if (AllChosenHaveDiagnosedStatus("i") || AllChosenHaveDiagnosedStatus("r"))
        return DMSpeechMessage::AskReplaceReport();
    else
        return !AllChosenHaveDiagnosedStatus("R") || DMSpeechMessage::AskAddAddendum();
    return false;
}

bool DMSelectionQvarn::AllChosenHaveStatus(const std::string& status) const {
    return std::ranges::all_of(chosenStudies, [&](const DMSpeechStudy& study) {
        return platform::ToUpper(study.studyStatusId).find(status) != std::string::npos;
    });
}

bool DMSelectionQvarn::AllChosenHaveDiagnosedStatus(const std::string& status) const {
    return std::ranges::all_of(chosenStudies,
                               [&](const DMSpeechStudy& study) { return Trim(study.diagnosedStatus) == status; });
}
