#pragma once

// Commands that the work list and the image viewers share. Settings store these numbers.
namespace command {

inline constexpr unsigned Customize = 37016;
inline constexpr unsigned AddComment = 37018;
inline constexpr unsigned CopyToArchive = 37019;
inline constexpr unsigned EditArchiveLocations = 37020;
inline constexpr unsigned EditHangingProtocols = 37023;
inline constexpr unsigned EditPacsProfileFolders = 37024;
inline constexpr unsigned EditPacsProfiles = 37025;
inline constexpr unsigned EditSearchFilters = 37026;
inline constexpr unsigned SelectAll = 37027;
inline constexpr unsigned EditCurrentHangingProtocol = 37028;
inline constexpr unsigned EditCurrentPacsProfile = 37029;
inline constexpr unsigned EditPrinters = 37035;
inline constexpr unsigned ShowAnnotationsOverlay = 37056;
inline constexpr unsigned ShowModalityOverlay = 37058;
inline constexpr unsigned ShowPositionOverlay = 37059;
inline constexpr unsigned ShowScoutLinesOverlay = 37060;
inline constexpr unsigned ShowShuttersOverlay = 37061;
inline constexpr unsigned CancelLoading = 37069;
inline constexpr unsigned SetMasterArchiveLocation = 37076;
inline constexpr unsigned NextView = 37084;
inline constexpr unsigned PreviousView = 37085;
inline constexpr unsigned ConfigureWorkListArea = 37086;
inline constexpr unsigned TypeAccessionNumber = 37087;
inline constexpr unsigned TypePatientId = 37088;
inline constexpr unsigned ShowFieldChooser = 37089;
inline constexpr unsigned FullScreen = 37090;
inline constexpr unsigned ToggleImageList = 37091;
inline constexpr unsigned NormalViewing = 37092;
inline constexpr unsigned TogglePatientList = 37093;
inline constexpr unsigned ToggleSeriesList = 37095;
inline constexpr unsigned ToggleToolTips = 37096; // without effect
inline constexpr unsigned ToggleStudyList = 37097;
inline constexpr unsigned ToggleTitleBar = 37098;
inline constexpr unsigned ToggleHangingProtocolsBar = 37099;
inline constexpr unsigned TogglePacsProfilesBar = 37100;
inline constexpr unsigned ToggleWorkflowToolBar = 37101;
inline constexpr unsigned ViewWorkList = 37102;
inline constexpr unsigned CloseFrame = 37103;
inline constexpr unsigned Select3DViewer = 37104;
inline constexpr unsigned ConfigureVoxar = 37105;
inline constexpr unsigned SetLogLevel = 37106;
inline constexpr unsigned ConfigureWorkListServer = 37107;
inline constexpr unsigned ConfigureBarcodeReader = 37108;
inline constexpr unsigned ConfigureDicomConnectivity = 37109;
inline constexpr unsigned ConfigureDictation = 37110;
inline constexpr unsigned ConfigureTerarecon = 37111;
inline constexpr unsigned EditVirtualMonitors = 37112;
inline constexpr unsigned MapVirtualMonitors = 37113;
inline constexpr unsigned Refresh = 37127;
inline constexpr unsigned Start3DViewing = 37128;
inline constexpr unsigned FirstCustomQuery = 37129; // one for each PACS profile with custom query
inline constexpr unsigned LastCustomQuery = 37230;
inline constexpr unsigned FirstHangingProtocol = 37231; // one for each matching hanging protocol
inline constexpr unsigned LastHangingProtocol = 37332;
inline constexpr unsigned FirstPacsProfile = 37333; // one for each PACS profile without custom query
inline constexpr unsigned LastPacsProfile = 37434;
inline constexpr unsigned FirstHangingProtocolKey =
    37437; // as the first twelve of FirstHangingProtocol; for shortcut keys
inline constexpr unsigned LastHangingProtocolKey = 37448;
inline constexpr unsigned PreviousPatient = 37451;
inline constexpr unsigned NextPatient = 37452;
inline constexpr unsigned ConfigureGenericScp = 37457;
inline constexpr unsigned ShowNavigator = 37458;
inline constexpr unsigned QualityControlLogin = 37460;
inline constexpr unsigned QualityControlLogout = 37461;
inline constexpr unsigned ChangeStudyValues = 37462;
inline constexpr unsigned ChangeValuesOfSelectedImages = 37463;
inline constexpr unsigned DeletePatient = 37465;
inline constexpr unsigned DeleteStudy = 37466;
inline constexpr unsigned DeleteSeries = 37467;
inline constexpr unsigned DeleteSelectedImages = 37468;
inline constexpr unsigned EditPatient = 37470;
inline constexpr unsigned EditStudy = 37471;
inline constexpr unsigned EditSeries = 37472;
inline constexpr unsigned EditSelectedImages = 37473;
inline constexpr unsigned ImportSelectedImages = 37478;
inline constexpr unsigned MovePatient = 37480;
inline constexpr unsigned MoveStudy = 37481;
inline constexpr unsigned MoveSeries = 37482;
inline constexpr unsigned MoveSelectedImages = 37483;

inline constexpr unsigned Undo = 57643;
inline constexpr unsigned Redo = 57644;
inline constexpr unsigned About = 57664;
inline constexpr unsigned Exit = 57665;
inline constexpr unsigned HelpTopics = 57670;

inline constexpr unsigned ToggleStatusBar = 59393;

} // namespace command
