#include "ImageViewer/VideoOutputs/DMBackBufferVideoOutput.h"

#include "ImageViewer/VideoOutputs/DMVideoOutputHelper.h"

void DMBackBufferVideoOutput::FillOutsideImage(const RECT& imageRect, const RECT& viewportRect) {
    PaintBackBuffer([&](QPainter& device, const RECT&) { FillAroundImage(device, imageRect, viewportRect); });
}

void DMBackBufferVideoOutput::DrawOverlaySet(const DMViewPortPresentationState& state, const RECT& imageRect,
                                             const RECT& viewportRect, bool monochrome) {
    PaintBackBuffer([&](QPainter& device, const RECT&) {
        PaintOverlays(device, state, imageRect, {viewportRect.left, viewportRect.top}, monochrome);
    });
}

void DMBackBufferVideoOutput::DrawViewportBorder(COLORREF color, int width) {
    PaintBackBuffer([&](QPainter& device, const RECT& window) { DrawBorder(device, window, color, width); });
}

void DMBackBufferVideoOutput::DrawLineToBackBuffer(POINT from, POINT to) {
    PaintBackBuffer([&](QPainter& device, const RECT&) { DrawLine(device, from, to); });
}
