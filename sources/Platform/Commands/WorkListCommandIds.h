#pragma once

// Commands of the work list. Settings store these numbers.
namespace command {

inline constexpr unsigned DeleteFromArchive = 39001;
inline constexpr unsigned ToggleCommentsBar = 39018;
inline constexpr unsigned ShowMonitorInformation = 39020;
inline constexpr unsigned WorkListQueryAccessionNumber = 39021; // the edit box of the query tool bar
inline constexpr unsigned StudyHistoryLayout = 39022;
inline constexpr unsigned PatientStudyLayout = 39023;
inline constexpr unsigned PatientStudySeriesImageLayout = 39024;
inline constexpr unsigned PatientStudySeriesLayout = 39025;
inline constexpr unsigned WorkListQueryPatientId = 39028; // the edit box of the query tool bar
inline constexpr unsigned WorkListToggleAccessionQueryBar = 39029;
inline constexpr unsigned WorkListTogglePatientQueryBar = 39030;
inline constexpr unsigned ToggleSelectionBehaviour = 39031;
inline constexpr unsigned CopyToCd = 39032;

} // namespace command
