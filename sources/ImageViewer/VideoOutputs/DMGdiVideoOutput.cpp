#include "ImageViewer/VideoOutputs/DMGdiVideoOutput.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "PixelPipeline/DMGdiplusBitmap.h"
#include "Platform/Drawing/Drawing.h"

#include <QPainter>

void DMGdiVideoOutput::CreateBackBuffer(const RECT& window) {
    if (!HasSize(window))
        backBuffer = QImage(window.Width(), window.Height(), QImage::Format_RGB32);
    if (!IsBackBufferValid())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Invalid back buffer.\n");
    Clear();
}

bool DMGdiVideoOutput::HasSize(const RECT& window) const {
    return IsBackBufferValid() && backBuffer.size() == QSize(window.Width(), window.Height());
}

void DMGdiVideoOutput::DrawBitmap(const DMGdiplusBitmap& bitmap, const RECT& imageRect) {
    if (!IsBackBufferValid())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Invalid back buffer.\n");
    if (!bitmap.IsValid())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Invalid bitmap.\n");
    const SIZE size{bitmap.GetWidth(), bitmap.GetHeight()}, newSize{imageRect.Width(), imageRect.Height()};
    const Scaling scaling = NeedsScaling() ? ChooseScaling(size, newSize) : Scaling::None;
    ScaleBitmap(bitmap, backBuffer, imageRect, scaling, options.gray);
}

Scaling DMGdiVideoOutput::ChooseScaling(SIZE size, SIZE newSize) const {
    return options.resample ? Scaling::Smooth : ChooseFastScaling(size, newSize);
}

void DMGdiVideoOutput::PaintBackBuffer(const std::function<void(QPainter& device, const RECT& window)>& paint) {
    if (!IsBackBufferValid())
        return;
    QPainter device(&backBuffer);
    paint(device, platform::ToRect(backBuffer.rect()));
}

void DMGdiVideoOutput::Present(QPainter& window, const RECT& rectangle) {
    if (!IsBackBufferValid())
        return platform::FillRect(window, rectangle, 0); // the window paints before anything has been drawn
    const QRect shown = platform::ToQRect(rectangle) & backBuffer.rect();
    window.drawImage(shown.topLeft(), backBuffer, shown);
}
