#pragma once

#include "Platform/Commands/CommandTarget.h"

class DMDicomOverlayConfiguration;
class DMImageViewerFrameWnd;

// What the user configures about viewing, from the menu of an image viewer.
class ViewerConfiguration : public platform::CommandTarget {
public:
    explicit ViewerConfiguration(DMImageViewerFrameWnd& frame) : frame(frame) {}

private:
    const platform::CommandMap& GetCommandMap() const override;
    void OnDisplaySettings();
    void OnWindowLevelPresets();
    void OnDicomOverlays();
    void OnImageReduction();
    void OnPictorialIndex();
    void OnNavigation();

    void EditDicomOverlayConfiguration(const DMDicomOverlayConfiguration& edited); // or a new one
    void TellDicomOverlay(const DMDicomOverlayConfiguration& configuration);

    DMImageViewerFrameWnd& frame;
};
