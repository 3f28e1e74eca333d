#include "Integration/Dictation/DMSelection.h"

#include "Integration/Dictation/CSpeechDlg.h"
#include "Integration/Dictation/DMSpeechMessage.h"
#include "Integration/Dictation/DictationTextIds.h"
#include "Integration/Dictation/SpeechState.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextCase.h"

#include <QScopeGuard>

bool DMSelection::Prepare(const std::string& commandText) {
    if (isPreparing) // the user is still being asked about the one before
        return false;
    ParseCommand(commandText);
    if (!patient.dictatedStudies.empty()) {
        ReportDictationInProgress();
        return false;
    }
    chosenStudies.clear();
    const bool isReady = [this] {
        isPreparing = true;
        const auto end = qScopeGuard([this] { isPreparing = false; });
        return CollectStudies() && ChooseStudies();
    }();
    if (isReady)
        patient.person = GetFirstChosenStudy().person;
    else
        Reset();
    return isReady;
}

void DMSelection::Commit() {
    if (patient.GetStudies().empty()) // the end has been reported before the beginning
        return;
    startedNumber = GetAccessionNumber();
    patient.dictatedStudies = chosenStudies;
    SetDictationInProgress(true);
    EnterDictationMode();
}

void DMSelection::Reset() {
    if (isPreparing) // what has ended was another one
        return;
    patient = {};
    wantedNumber.clear();
    startedNumber.clear();
    SetDictationInProgress(false);
    LeaveDictationMode();
}

std::string DMSelection::GetAccessionNumber() const {
    return GetFirstChosenStudy().accessionNumber;
}

// Preparing

void DMSelection::ParseCommand(const std::string& commandText) {
    selectionRequested = commandText.find("SET_SELECTION") != commandText.npos;
    wantedNumber = GetOption(commandText, "-a", " -"); // in which there may be blanks
    wantedNumber.erase(wantedNumber.find_last_not_of(' ') + 1);
    if (wantedNumber.find('*') != wantedNumber.npos) // it stands for several
        wantedNumber.clear();
}

std::string DMSelection::GetOption(const std::string& commandText, std::string_view option, std::string_view end) {
    const std::string text = " " + commandText; // an option begins behind a blank: accession numbers have hyphens, too
    const auto position = text.find(" " + std::string(option));
    if (position == text.npos)
        return "";
    const auto start = position + 1 + option.size();
    return text.substr(start, end.empty() ? text.npos : text.find(end, start) - start);
}

bool DMSelection::CollectStudies() {
    auto collected = utils.CollectPatient();
    if (!collected)
        return false;
    patient = std::move(*collected);
    const auto isUnwanted = [this](const DMSpeechStudy& study) { return !wantedNumber.empty() && !IsWanted(study); };
    if (std::ranges::all_of(patient.GetStudies(), isUnwanted))
        return ContinueWithOthers();
    patient.RemoveStudies(isUnwanted);
    return true;
}

bool DMSelection::IsWanted(const DMSpeechStudy& study) const {
    return GetAccNumberRule().IsEqual(platform::ToUpper(study.accessionNumber), platform::ToUpper(wantedNumber));
}

bool DMSelection::ContinueWithOthers() {
    const std::string displayed = GetDisplayedAccessionNumber();
    if (displayed.empty())
        DMSpeechMessage::AccessionNotDisplayed(wantedNumber);
    else
        DMSpeechMessage::DisplayedAccessionMismatch(displayed, wantedNumber);
    return false;
}

std::string DMSelection::GetDisplayedAccessionNumber() const {
    const auto& studies = patient.GetStudies();
    const auto isExpected = [](const DMSpeechStudy& study) {
        return !study.isDiagnosed && !study.accessionNumber.empty();
    };
    const auto found = std::ranges::find_if(studies, isExpected);
    return found != studies.end() ? found->accessionNumber : studies.empty() ? "" : studies.front().accessionNumber;
}

bool DMSelection::ChooseStudies() {
    if (!CheckPatient())
        return false;
    if (selectionRequested)
        return SelectWithDialog();
    std::ranges::copy_if(patient.GetStudies(), std::back_inserter(chosenStudies),
                         [](const DMSpeechStudy& study) { return !study.isDiagnosed; });
    if (chosenStudies.empty())
        return ConfirmRedictation();
    if (std::ranges::any_of(chosenStudies, &std::string::empty, &DMSpeechStudy::accessionNumber))
        return DMSpeechMessage::AskNoAccessionNumbers() && SelectWithDialog();
    return CheckSameAccessionNumber();
}

bool DMSelection::CheckPatient() const {
    if (patient.person.id.empty())
        DMSpeechMessage::SelectPatientFirst();
    return !patient.person.id.empty();
}

// All are diagnosed.
bool DMSelection::ConfirmRedictation() {
    const DMSpeechStudy& newest = patient.GetStudies().front();
    chosenStudies = {newest};
    return DMSpeechMessage::AskAlreadyDiagnosed(newest.Describe());
}

// Only what the dictation system is told of will have been dictated, and count as diagnosed.
bool DMSelection::CheckSameAccessionNumber() {
    const std::string first = chosenStudies.front().accessionNumber;
    const auto isOther = [&](const DMSpeechStudy& study) {
        return !GetAccNumberRule().IsEqual(first, study.accessionNumber);
    };
    if (std::ranges::none_of(chosenStudies, isOther))
        return true;
    if (!DMSpeechMessage::AskDifferentAccessionNumbers(chosenStudies.front().Describe()))
        return SelectWithDialog();
    std::erase_if(chosenStudies, isOther);
    return true;
}

bool DMSelection::SelectWithDialog() {
    CSpeechDlg dialog(patient);
    if (dialog.DoModal() != platform::IDOK)
        return false;
    chosenStudies = {dialog.GetChosenStudy()};
    return true;
}

const DMAccNumber& DMSelection::GetAccNumberRule() const {
    static const DMAccNumber rule;
    return rule;
}

// In progress

void DMSelection::EnterDictationMode() {
    SetDictationCommandFlag(false);
}

void DMSelection::LeaveDictationMode() {
    SetDictationCommandFlag(true);
}

void DMSelection::ReportDictationInProgress() {
    OnStartRefused();
    const bool isSame = std::ranges::count(patient.dictatedStudies, wantedNumber, &DMSpeechStudy::accessionNumber) > 0;
    if (isSame)
        DMSpeechMessage::SameAccessionNumberStarted(wantedNumber);
    else
        DMSpeechMessage::OtherDictationInProgress(wantedNumber, startedNumber);
    EnterDictationMode();
}

// The end

// A notice without a number belongs to no study.
bool DMSelection::IsOwnDictation(const std::string& accessionNumber) {
    if (accessionNumber.empty() || accessionNumber == "0")
        return false;
    const auto& dictated = patient.dictatedStudies;
    if (!dictated.empty() && (accessionNumber == startedNumber ||
                              std::ranges::count(dictated, accessionNumber, &DMSpeechStudy::accessionNumber) > 0))
        return true;
    ReportForeignDictation(accessionNumber);
    return false;
}

void DMSelection::ReportForeignDictation(const std::string& accessionNumber) const {
    DMSpeechMessage::FinishedNotStarted(accessionNumber);
}

void DMSelection::SetDictatedStudiesDiagnosed() {
    for (const DMSpeechStudy& study : patient.dictatedStudies) {
        DMSpeechMessage::TraceSetDiagnosed(study.accessionNumber);
        utils.SetStudyDiagnosed(patient, study);
    }
}

bool DMSelection::IsFinishedStudyDisplayed() {
    const auto& studies = patient.GetStudies();
    if (!studies.empty() && utils.IsStudySelected(studies.front().studyInstanceUid))
        return true;
    const std::string displayed = utils.DescribeSelectedPatient();
    if (displayed == patient.person.Describe())
        platform::ShowMessageBox("The dictation of patient " + displayed + ", accession number " + startedNumber +
                                 ", is finished while another study of this patient is displayed.");
    else if (!displayed.empty())
        platform::ShowMessageBox(
            platform::FormatString(text::FinishedWhileOtherDisplayed, {patient.person.Describe(), displayed}));
    return false;
}
