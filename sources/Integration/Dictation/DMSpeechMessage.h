#pragma once

#include <cstdint>
#include <string>

// All that dictation tells the user, asks him, and writes to the log. Questions answer true for OK or Yes.
namespace DMSpeechMessage {

// Whose studies, and which
void SelectPatientFirst();
void NoDisplayedPatient();
void OtherStudyDisplayed(const std::string& displayed, const std::string& selected);
void NoStudiesForPatient();
void AccessionNotDisplayed(const std::string& accessionNumber);
void DisplayedAccessionMismatch(const std::string& displayed, const std::string& wanted);
bool AskNoAccessionNumbers();
bool AskDifferentAccessionNumbers(const std::string& firstStudy);
bool AskScannedNumberMismatch(const std::string& scanned, const std::string& displayed);

// Reports that there are already
bool AskAlreadyDiagnosed(const std::string& study);
bool AskReplaceReport();
bool AskAddAddendum();
void EmptyAccessionNumbers();
void ConflictingDiagnosedStatus();
void StudiesNotVerified();
void VerificationFailed();

// The start
void UseRisToStart();
void SameAccessionNumberStarted(const std::string& accessionNumber);
void OtherDictationInProgress(const std::string& wanted, const std::string& inProgress);
void PatientDictationInProgress(const std::string& patient);
bool AskToGiveUp(const std::string& patient);                              // the dictation in progress, for another one
void CouldNotCreateInstance(const std::string& name, std::int32_t result); // of the dictation system
void DictationAlreadyInProgress();
void StartDictationFailed(std::int32_t result);
void StartedAfterAll(const std::string& patient); // a dictation that the user has given up

// The end
void NotMarkedWithoutNumber(const std::string& patient);
void FinishedNotStarted(const std::string& accessionNumber);
void FinishedNotDisplayed(const std::string& accessionNumber);

// For the log alone
void Trace(const std::string& text);
void TraceFinishedReceived(std::int32_t result);
void TraceDictationReturned(const std::string& accessionNumber);
void TraceSetDiagnosed(const std::string& accessionNumber);

} // namespace DMSpeechMessage
