#pragma once

// How the viewing tools work in all viewports, as the user wants them. They begin as on a fresh installation.
struct ViewingToolSettings {
    struct Range {
        int lowest, highest;
    };
    static constexpr Range magnificationRange{110, 1000}, sideRange{50, 1000}, widthRange{0, 65535};

    int magnification = 200; // of the magnifier, in per cent of what the viewport shows
    int glassSize = 250;     // the sides of all three are in pixels of the screen
    int shutterSize = 400;
    int lightBoxSize = 250;
    int lightBoxWidth = 0; // of its window; 0: half of the viewport's, about the value under the pointer
    int lightBoxCentre = 0;
    unsigned shownAid = 0; // at the pointer: command::Magnifier, ViewingShutter, LightBox, or 0 for none
    bool isPairedMode = false;
    bool isPairedModeEnabled = true; // it may be switched on
};

const ViewingToolSettings& GetViewingToolSettings();
void ChangeViewingToolSettings(const ViewingToolSettings& settings); // and stores them
void LoadFrameViewToolSettings();                                    // when the program starts
