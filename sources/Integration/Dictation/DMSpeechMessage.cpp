#include "Integration/Dictation/DMSpeechMessage.h"

#include "Integration/Dictation/DictationTextIds.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"

#include <charconv>

namespace {

using platform::MessageBoxButtons;
using Values = std::initializer_list<std::string_view>;

void Show(unsigned id, Values values = {}) {
    platform::ShowMessageBox(platform::FormatString(id, values));
}

bool AskOkCancel(unsigned id, Values values = {}) {
    return platform::ShowMessageBox({.text = platform::FormatString(id, values),
                                     .buttons = MessageBoxButtons::OkCancel,
                                     .icon = platform::MessageBoxIcon::Question}) == platform::IDOK;
}

bool AskYesNo(unsigned id, Values values = {}) {
    return platform::ShowMessageBox({.text = platform::FormatString(id, values),
                                     .buttons = MessageBoxButtons::YesNo,
                                     .icon = platform::MessageBoxIcon::Question}) == platform::IDYES;
}

std::string ToHexadecimal(std::int32_t code) {
    char digits[8];
    return {digits, std::to_chars(std::begin(digits), std::end(digits), static_cast<std::uint32_t>(code), 16).ptr};
}

} // namespace

namespace DMSpeechMessage {

void SelectPatientFirst() {
    Show(text::SelectPatientFirst);
}

void NoDisplayedPatient() {
    Show(text::NoDisplayedPatient);
}

void OtherStudyDisplayed(const std::string& displayed, const std::string& selected) {
    platform::ShowMessageBox("The monitors show images of\n" + displayed + ",\nbut selected in the work list is\n" +
                             selected + ".\n\nPlease view the images that you want to dictate.");
}

void NoStudiesForPatient() {
    Show(text::NoStudiesForPatient);
}

void AccessionNotDisplayed(const std::string& accessionNumber) {
    Show(text::AccessionNotDisplayed, {accessionNumber});
}

void DisplayedAccessionMismatch(const std::string& displayed, const std::string& wanted) {
    Show(text::DisplayedAccessionMismatch, {displayed, wanted});
}

bool AskNoAccessionNumbers() {
    return AskOkCancel(text::AskNoAccessionNumbers);
}

bool AskDifferentAccessionNumbers(const std::string& firstStudy) {
    return AskOkCancel(text::AskDifferentAccessionNumbers, {firstStudy});
}

bool AskScannedNumberMismatch(const std::string& scanned, const std::string& displayed) {
    return AskYesNo(text::AskScannedNumberMismatch, {scanned, displayed});
}

bool AskAlreadyDiagnosed(const std::string& study) {
    return AskYesNo(text::AskAlreadyDiagnosed, {study});
}

bool AskReplaceReport() {
    return platform::ShowMessageBox({.text = platform::LoadString(text::AskReplaceReport),
                                     .buttons = MessageBoxButtons::YesNo,
                                     .defaultIsNo = true}) == platform::IDYES;
}

bool AskAddAddendum() {
    return AskYesNo(text::AskAddAddendum);
}

void EmptyAccessionNumbers() {
    Show(text::EmptyAccessionNumbers);
}

void ConflictingDiagnosedStatus() {
    Show(text::ConflictingDiagnosedStatus);
}

void StudiesNotVerified() {
    Show(text::StudiesNotVerified);
}

void VerificationFailed() {
    Show(text::VerificationFailed);
}

void UseRisToStart() {
    Show(text::UseRisToStart);
}

void SameAccessionNumberStarted(const std::string& accessionNumber) {
    Show(text::SameAccessionNumberStarted, {accessionNumber});
}

void OtherDictationInProgress(const std::string& wanted, const std::string& inProgress) {
    Show(text::OtherDictationInProgress, {wanted, inProgress});
}

void PatientDictationInProgress(const std::string& patient) {
    Show(text::PatientDictationInProgress, {patient});
}

bool AskToGiveUp(const std::string& patient) {
    return platform::ShowMessageBox(
               {.text = platform::FormatString(text::PatientDictationInProgress, {patient}) +
                        " Please end it in the dictation system first.\n\nIf the dictation system has failed, this "
                        "dictation can be given up: its studies are not marked as diagnosed. Give it up, so that a "
                        "new one can start?",
                .buttons = MessageBoxButtons::YesNo,
                .defaultIsNo = true}) == platform::IDYES;
}

// The log gets the technical reason, the user one that he can do something with.
void CouldNotCreateInstance(const std::string& name, std::int32_t result) {
    Trace("Could not create an " + name + " instance, result: " + ToHexadecimal(result) + "\n");
    Show(text::CouldNotCreateInstance);
}

void DictationAlreadyInProgress() {
    Trace(platform::LoadString(text::DictationAlreadyInProgress));
    Show(text::DictationAlreadyInProgress);
}

void StartDictationFailed(std::int32_t result) {
    Trace("StartDictation returned " + ToHexadecimal(result));
    Show(text::StartDictationFailed);
}

void StartedAfterAll(const std::string& patient) {
    platform::ShowMessageBox("The dictation system has now begun with the dictation of patient " + patient +
                             ", which you had given up.\n\nPlease end it there: what you say goes into that report.");
}

void FinishedNotStarted(const std::string& accessionNumber) {
    Show(text::FinishedNotStarted, {accessionNumber});
}

void NotMarkedWithoutNumber(const std::string& patient) {
    platform::ShowMessageBox("The dictation of patient " + patient +
                             " has ended. Its study has no accession number and was not marked as diagnosed.");
}

void FinishedNotDisplayed(const std::string& accessionNumber) {
    Show(text::FinishedNotDisplayed, {accessionNumber});
}

void Trace(const std::string& text) {
    LogTrace(LogLevel::Info, text);
}

void TraceFinishedReceived(std::int32_t result) {
    Trace("Handle finished received Dictation returned " + std::to_string(result));
}

void TraceDictationReturned(const std::string& accessionNumber) {
    Trace("Dictation returned accession number " + accessionNumber);
}

void TraceSetDiagnosed(const std::string& accessionNumber) {
    Trace("accession number " + accessionNumber + " is set diagnosed");
}

} // namespace DMSpeechMessage
