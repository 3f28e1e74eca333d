#include "ImageViewer/VideoOutputs/DMVideoOutput.h"

#include "ImageViewer/VideoOutputs/DMVideoOutputHelper.h"
#include "PixelPipeline/Painters/PaintSettings.h"
#include "Platform/Drawing/Drawing.h"

#include <QPainter>

void DMVideoOutput::SetScale(float newZoomFactor, double newPixelAspectRatio) {
    zoomFactor = newZoomFactor;
    pixelAspectRatio = newPixelAspectRatio;
}

void DMVideoOutput::DrawLine(QPainter& device, POINT from, POINT to) const {
    constexpr COLORREF green = RGB(80, 190, 80);
    constexpr int width = 7;
    device.setPen(platform::MakePen(options.gray ? platform::ToGray(green) : green, width));
    platform::DrawLine(device, from, to);
}

void DMVideoOutput::PaintOverlays(QPainter& device, const DMViewPortPresentationState& state, const RECT& imageRect,
                                  POINT viewport, bool monochrome) {
    textPlaces.clear();
    DrawOverlays(device, {.state = state,
                          .imageRect = imageRect,
                          .offset = viewport,
                          .monochrome = monochrome,
                          .screenScale = options.screenScale,
                          .textPlaces = &textPlaces});
}
