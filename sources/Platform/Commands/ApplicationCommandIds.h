#pragma once

#include "Platform/Commands/CommandTarget.h"

class DMImage;
class DMLumedraFrameWnd;
class DMPACSProfile;

// Commands that the application carries out, whichever window is active. Settings store these numbers, and other
// programs send some of them.
namespace command {

inline constexpr unsigned ViewImages = 36002;
inline constexpr unsigned ClearImageDisplay = 36003;
inline constexpr unsigned CloseImageViewers = 36005;
inline constexpr unsigned CloseReportWindow = 36007;
inline constexpr unsigned CloseImages = 36008; // cancels all archive operations, empties and hides the image viewers
inline constexpr unsigned ExitWithoutQuestion = 36009;
inline constexpr unsigned StartLockedMode = 36010;
inline constexpr unsigned RestoreImageViewers = 36011;
inline constexpr unsigned MinimiseImageViewers = 36012;
inline constexpr unsigned EndLockedMode = 36013;
inline constexpr unsigned ToggleFullScreenOfImageViewers = 36014;
inline constexpr unsigned AreImageViewersVisible = 36016; // answers by its result
inline constexpr unsigned IsReportWindowVisible = 36017;  // answers by its result
inline constexpr unsigned RebuildHangingProtocolMenus = 36018;
inline constexpr unsigned RebuildPacsProfileMenus = 36019;
inline constexpr unsigned HideWorkList = 36020;
inline constexpr unsigned CancelAllOperations = 36021;
inline constexpr WithObject<DMLumedraFrameWnd> SetMainWindow{36022};
inline constexpr unsigned MakeWorkListMainWindow = 36023;
inline constexpr unsigned ShowReportWindow = 36026;
inline constexpr unsigned RaiseWorkList = 36027;
inline constexpr unsigned MinimiseWorkList = 36028;
inline constexpr unsigned ImagesShown = 36029; // redraws the viewers
inline constexpr WithObject<DMImage> ShowTechniciansReport{36030};
inline constexpr unsigned HideTechniciansReport = 36031;
inline constexpr unsigned IsTechniciansReportVisible = 36032; // answers by its result
inline constexpr unsigned HasTechniciansReport = 36033;       // answers by its result
inline constexpr WithObject<DMPACSProfile> AskCustomQuery{36034};
inline constexpr WithObject<DMImage> ShowReport{36036}; // in its window, unless the user has closed it

// An archive operation has begun, gone on or ended.
inline constexpr unsigned ProgressStart = 37081;
inline constexpr unsigned ProgressStep = 37017;
inline constexpr unsigned ProgressEnd = 37083;

inline constexpr unsigned TypedCharacter = 48000; // for the barcode reader; the character is the notification code

} // namespace command
