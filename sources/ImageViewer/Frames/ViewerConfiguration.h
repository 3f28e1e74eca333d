#pragma once

#include "Platform/CommandTarget.h"

class DMImageViewerFrameWnd;

// What the user configures about viewing, from the menu of an image viewer.
class ViewerConfiguration : public platform::CommandTarget {
public:
    explicit ViewerConfiguration(DMImageViewerFrameWnd& frame) : frame(frame) {}

private:
    const platform::CommandMap& GetCommandMap() const override;
    void OnDisplaySettings();
    void OnWindowLevelPresets();
    void OnImageReduction();
    void OnPictorialIndex();
    void OnNavigation();

    DMImageViewerFrameWnd& frame;
};
