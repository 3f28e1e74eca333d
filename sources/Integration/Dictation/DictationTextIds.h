#pragma once

// Names for the numbers of the dictation's texts in resources/strings.inc.
namespace text {

inline constexpr unsigned PatientName = 3174;
inline constexpr unsigned AccessionNumber = 10001;
inline constexpr unsigned AskAddAddendum = 10002;
inline constexpr unsigned AskAlreadyDiagnosed = 10003;
inline constexpr unsigned AskReplaceReport = 10004;
inline constexpr unsigned ReportAuthorized = 10005;
inline constexpr unsigned ReportInProgress = 10006;
inline constexpr unsigned ReportUnauthorized = 10007;
inline constexpr unsigned ReportUnknown = 10008;
inline constexpr unsigned BodyPart = 10009;
inline constexpr unsigned OtherDictationInProgress = 10010;
inline constexpr unsigned ConflictingDiagnosedStatus = 10011;
inline constexpr unsigned EmptyAccessionNumbers = 10012;
inline constexpr unsigned DateAndTime = 10013;
inline constexpr unsigned Diagnosed = 10014;
inline constexpr unsigned FinishedWhileOtherDisplayed = 10015;
inline constexpr unsigned PatientDictationInProgress = 10016;
inline constexpr unsigned FinishedNotStarted = 10017;
inline constexpr unsigned FinishedNotDisplayed = 10018;
inline constexpr unsigned AskDifferentAccessionNumbers = 10019;
inline constexpr unsigned NoDisplayedPatient = 10020;
inline constexpr unsigned Modality = 10021;
inline constexpr unsigned DictationAlreadyInProgress = 10022;
inline constexpr unsigned AskNoAccessionNumbers = 10025;
inline constexpr unsigned CouldNotCreateInstance = 10026;
inline constexpr unsigned NoStudySelectedForDictation = 10027;
inline constexpr unsigned NoStudiesForPatient = 10028;
inline constexpr unsigned StudiesNotVerified = 10029;
inline constexpr unsigned DictatedPatientId = 10031;
inline constexpr unsigned DictatedPatientName = 10032;
inline constexpr unsigned SameAccessionNumberStarted = 10033;
inline constexpr unsigned SelectPatientFirst = 10035;
inline constexpr unsigned UseRisToStart = 10036;
inline constexpr unsigned StudyStatusId = 10037;
inline constexpr unsigned AccessionNotDisplayed = 10038;
inline constexpr unsigned StartDictationFailed = 10039;
inline constexpr unsigned VerificationFailed = 10040;
inline constexpr unsigned AskScannedNumberMismatch = 10041;
inline constexpr unsigned DisplayedAccessionMismatch = 10042;

} // namespace text
