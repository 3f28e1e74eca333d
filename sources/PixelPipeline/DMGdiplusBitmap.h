#pragma once

#include "PixelPipeline/DMDibSection.h"

#include <QImage>

// What the pixel pipeline renders a frame into, and what video outputs scale and show.
class DMGdiplusBitmap : public DMDibSection {
public:
    void Create(int height, int width, int samplesPerPixel) override; // throws OBJECT_INVALID when it cannot

    // A view of the same pixels, to draw from and to paint on. It must not outlive the bitmap.
    QImage GetGdiplusBitmap();
    const QImage GetGdiplusBitmap() const;

private:
    QImage::Format GetFormat() const;
};
