#pragma once

#include "ImageViewer/VideoOutputs/DMVideoOutput.h"
#include "Platform/Drawing/ColorsAndFonts.h"

#include <functional>

// Base of outputs that keep a picture of the whole view, which they only have to copy to the window.
class DMBackBufferVideoOutput : public DMVideoOutput {
public:
    void FillOutsideImage(const RECT& imageRect, const RECT& viewportRect) override;
    void DrawOverlaySet(const DMViewPortPresentationState& state, const RECT& imageRect, const RECT& viewportRect,
                        bool monochrome) override;
    void DrawViewportBorder(COLORREF color, int width) override;
    void DrawLineToBackBuffer(POINT from, POINT to) override;

protected:
    // Does nothing without a back buffer.
    virtual void PaintBackBuffer(const std::function<void(QPainter& device, const RECT& window)>& paint) = 0;
};
