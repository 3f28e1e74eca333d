#pragma once

// What has happened, as UpdateAllViews tells the views of the document. Some hints carry a payload, named behind them;
// see ViewPayloads.h. A view ignores the hints that it does not know; 0 is its first update.
namespace hint {

// Work list. DMDicomHint holds the level of the elements concerned; where it is optional, none means all levels.
inline constexpr int DocumentReady = 2;
inline constexpr int ElementsLoaded = 3; // DMDicomHint: an archive has answered a query
inline constexpr int WorkListConfigured = 6;
inline constexpr int SelectionChanged = 7; // DMDicomHint
inline constexpr int WorkListShown = 8;    // again, after the images
inline constexpr int KeyObjectLoaded = 9;
inline constexpr int WorkListOutdated = 14; // optional DMDicomHint: it is about to be queried again
inline constexpr int PACSProfilesChanged = 15;
inline constexpr int WorkListEmptied = 33; // optional DMDicomHint
inline constexpr int AcceleratorsChanged = 41;

// Hanging protocols and their images.
inline constexpr int ViewersShown = 1;
inline constexpr int HangingProtocolsChanged = 17; // they are to be matched again
inline constexpr int HangingProtocolSelected = 18;
inline constexpr int DisplaySettingsChanged = 35; // of the monitors
inline constexpr int DisplaySetsChanged = 26;     // DMDisplaySetVectorHint
inline constexpr int DisplaySetsMerged = 27;      // some have gone
inline constexpr int ImagesPlaced = 42;           // in the viewers
inline constexpr int ImagesReady = 25;            // to be played as movies
inline constexpr int PresentationOutdated = 43;
inline constexpr int ElementsRemoved = 45; // DMRemovalHint: let go of their frames now

// From one viewer to others.
inline constexpr int AnnotationsChanged = 10;    // DMOverlayHint
inline constexpr int DicomOverlayChanged = 12;   // DMDicomOverlayHint
inline constexpr int CrossSectionChanged = 20;   // DMDisplaySetHint
inline constexpr int CrossSectionActivated = 21; // DMDisplaySetHint
inline constexpr int CrossSectionMoved = 22;     // DMScoutHint
inline constexpr int ScoutLinesComputed = 23;    // DMStringHint
inline constexpr int ScoutLineMoved = 24;        // DMScoutHint
inline constexpr int ThumbnailsOutdated = 28;    // DMDisplaySetHint
inline constexpr int ThumbnailsWanted = 29;      // answered by the one before
inline constexpr int ThumbnailClicked = 30;      // DMDisplaySetHint
inline constexpr int UndoneOrRedone = 31;
inline constexpr int FramesChanged = 32; // DMFrameVectorHint
inline constexpr int LinkageSwitchedOn = 36;
inline constexpr int LinkageSwitchedOff = 37;
inline constexpr int FrameSelectionChanged = 38;
inline constexpr int PresentationStateWanted = 39; // DMGetPresentationStateHint, to be filled in
inline constexpr int PrintAreaWanted = 40;         // DMPrintAreaHint
inline constexpr int TemplatesOutdated = 44;       // in the view that selects them

} // namespace hint
