#pragma once

#include "ImageViewer/Views/DMPixelManager.h"

// Fills its window with pixels alone, always from all that the image has.
class DMMagnifierPixelManager : public DMPixelManager {
public:
    DMMagnifierPixelManager(DMPresentationStateManager& state, QWidget& window) : DMPixelManager(state, window) {
        borderWidth = 0;
    }

    // A window over another one cannot have DirectDraw.
    void SetVideoOutputType(VideoOutputType type) override {
        DMPixelManager::SetVideoOutputType(type == VideoOutputType::DirectDraw ? VideoOutputType::Gdiplus : type);
    }

private:
    void DrawOverlays() override {}
};
