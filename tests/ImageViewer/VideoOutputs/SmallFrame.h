#pragma once

#include "ImageViewer/VideoOutputs/DMVideoOutput.h"
#include "PixelPipeline/DMGdiplusBitmap.h"

#include <QImage>
#include <QPainter>

#include <functional>

// A rendered frame of small size. A sample is told by its place in the row and by the row.
inline DMGdiplusBitmap MakeFrame(int width, int height, int samplesPerPixel,
                                 const std::function<int(int, int)>& getSample) {
    DMGdiplusBitmap frame;
    frame.Create(height, width, samplesPerPixel);
    for (int row = 0; row < height; ++row)
        for (int i = 0; i < width * samplesPerPixel; ++i)
            frame.GetBits()[row * frame.GetStride() + i] = static_cast<std::uint8_t>(getSample(i, row));
    return frame;
}

// What the output shows in a window of this size, whose pixels are magenta before
inline QImage Show(DMVideoOutput& output, const RECT& window) {
    QImage image(window.Width(), window.Height(), QImage::Format_RGB32);
    image.fill(Qt::magenta);
    QPainter painter(&image);
    output.Present(painter, window);
    return image;
}
