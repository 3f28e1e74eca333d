#include "PixelPipeline/DMGdiplusBitmap.h"

#include "LumedraInfrastructure/Errors/DMException.h"

void DMGdiplusBitmap::Create(int height, int width, int samplesPerPixel) {
    DMDibSection::Create(height, width, samplesPerPixel);
    if (!IsValid())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID,
                          "The bitmap based on the created DIB section, is invalid.\n");
}

QImage::Format DMGdiplusBitmap::GetFormat() const {
    return GetSamplesPerPixel() == 1 ? QImage::Format_Grayscale8 : QImage::Format_BGR888;
}

QImage DMGdiplusBitmap::GetGdiplusBitmap() {
    return {GetBits(), GetWidth(), GetHeight(), GetStride(), GetFormat()};
}

const QImage DMGdiplusBitmap::GetGdiplusBitmap() const {
    return {GetBits(), GetWidth(), GetHeight(), GetStride(), GetFormat()};
}
