#include "Integration/Dictation/DMSelectionOstvale.h"

#include "Integration/Dictation/DMSpeechMessage.h"

std::string DMSelectionOstvale::GetAccessionNumber() const {
    return wantedNumber.empty() ? DMSelection::GetAccessionNumber().substr(0, DMAccNumber6::length) : wantedNumber;
}

// From the first digit to the last. A number that was scanned before is another patient's.
void DMSelectionOstvale::ParseCommand(const std::string& commandText) {
    constexpr const char* digits = "0123456789";
    const auto first = commandText.find_first_of(digits);
    wantedNumber =
        first == commandText.npos ? "" : commandText.substr(first, commandText.find_last_of(digits) - first + 1);
}

bool DMSelectionOstvale::IsWanted(const DMSpeechStudy& study) const {
    return DMSelection::IsWanted(study) && study.accessionNumber.starts_with(wantedNumber);
}

// The scanner may have lost some characters.
bool DMSelectionOstvale::ContinueWithOthers() {
    const bool isPart = std::ranges::any_of(patient.GetStudies(), [this](const DMSpeechStudy& study) {
        return study.accessionNumber.find(wantedNumber) != std::string::npos;
    });
    if (!isPart) {
        DMSpeechMessage::AccessionNotDisplayed(wantedNumber);
        return false;
    }
    const std::string displayed = GetDisplayedAccessionNumber();
    if (!DMSpeechMessage::AskScannedNumberMismatch(wantedNumber, displayed))
        return false;
    wantedNumber = displayed.substr(0, DMAccNumber6::length);
    return true;
}

// The user may pick another study than the scanned one.
bool DMSelectionOstvale::SelectWithDialog() {
    wantedNumber.clear();
    return DMSelection::SelectWithDialog();
}

const DMAccNumber& DMSelectionOstvale::GetAccNumberRule() const {
    static const DMAccNumber6 rule;
    return rule;
}
