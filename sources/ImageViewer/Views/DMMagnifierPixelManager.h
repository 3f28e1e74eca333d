#pragma once

#include "ImageViewer/Views/DMPixelManager.h"

// Fills its window with pixels alone.
class DMMagnifierPixelManager : public DMPixelManager {
public:
    DMMagnifierPixelManager(DMPresentationStateManager& state, QWidget& window) : DMPixelManager(state, window) {
        borderWidth = 0;
    }

private:
    void DrawOverlays() override {}
};
