#include "Integration/Dictation/DMSelectionLindmoor.h"

#include "Integration/Dictation/DMSpeechMessage.h"
#include "Integration/Dictation/SpeechState.h"

DMSelectionLindmoor::DMSelectionLindmoor(DMLumedraDoc& document) : DMSelection(document) {
    SetDictationCommandFlag(false);
}

void DMSelectionLindmoor::ParseCommand(const std::string& commandText) {
    DMSelection::ParseCommand(commandText);
    SetDictationTextC(GetOption(commandText, "-c", " "));
    SetDictationTextD(GetOption(commandText, "-d", ""));
}

bool DMSelectionLindmoor::CollectStudies() {
    if (!wantedNumber.empty())
        return DMSelection::CollectStudies();
    DMSpeechMessage::UseRisToStart();
    return false;
}

bool DMSelectionLindmoor::ChooseStudies() {
    const DMSpeechStudy& newest = patient.GetStudies().front();
    chosenStudies = {newest};
    if (!newest.isDiagnosed || DMSpeechMessage::AskAlreadyDiagnosed(newest.Describe()))
        return true;
    utils.RefreshDisplayedStudies();
    return false;
}

void DMSelectionLindmoor::EnterDictationMode() {
    DMSelection::EnterDictationMode();
    utils.SetWorkListCommandEnabled(false);
}

void DMSelectionLindmoor::LeaveDictationMode() {
    utils.SetWorkListCommandEnabled(true);
}

void DMSelectionLindmoor::OnStartRefused() {
    utils.RefreshDisplayedStudies();
}

void DMSelectionLindmoor::ReportForeignDictation(const std::string& accessionNumber) const {
    DMSpeechMessage::FinishedNotDisplayed(accessionNumber);
}
