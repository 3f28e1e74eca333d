#include "ImageViewer/VideoOutputs/DMFastVideoOutput.h"

#include "ImageViewer/VideoOutputs/DMVideoOutputHelper.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "PixelPipeline/DMGdiplusBitmap.h"
#include "Platform/Drawing/Drawing.h"

#include <QPainter>

void DMFastVideoOutput::CreateBackBuffer(const RECT& newWindow) {
    window = newWindow;
    Clear();
}

void DMFastVideoOutput::Clear() {
    imageRect = {};
    overlays.reset();
    lines.clear();
}

void DMFastVideoOutput::DrawBitmap(const DMGdiplusBitmap& bitmap, const RECT& newImageRect) {
    if (!bitmap.IsValid())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Invalid bitmap.\n");
    overlays.reset();
    imageRect = newImageRect;
    const QSize size =
        NeedsScaling() ? platform::ToQRect(imageRect).size() : QSize(bitmap.GetWidth(), bitmap.GetHeight());
    if (scaledBitmap.size() != size)
        scaledBitmap = QImage(size, QImage::Format_RGB32);
    ScaleBitmap(bitmap, scaledBitmap, platform::ToRect(scaledBitmap.rect()),
                NeedsScaling() ? Scaling::Smooth : Scaling::None, options.gray);
}

void DMFastVideoOutput::DrawOverlaySet(const DMViewPortPresentationState& state, const RECT& shownImageRect,
                                       const RECT& viewportRect, bool monochrome) {
    overlays.emplace(state, shownImageRect, POINT{viewportRect.left, viewportRect.top}, monochrome);
    overlays->state.ShareOverlays(state);
}

void DMFastVideoOutput::Present(QPainter& device, const RECT& rectangle) {
    if (!IsBackBufferValid())
        return platform::FillRect(device, rectangle, 0); // the window paints before anything has been drawn
    const int width = border.width;
    FillAroundImage(device, imageRect,
                    {window.left + width, window.top + width, window.right - width, window.bottom - width});
    if (!imageRect.IsEmpty())
        device.drawImage(imageRect.left, imageRect.top, scaledBitmap);
    if (overlays)
        PaintOverlays(device, overlays->state, overlays->imageRect, overlays->offset, overlays->monochrome);
    for (const auto& [from, to] : lines)
        DrawLine(device, from, to);
    DrawBorder(device, window, border.color, width);
}
