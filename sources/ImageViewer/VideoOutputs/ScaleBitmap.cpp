#include "ImageViewer/VideoOutputs/ScaleBitmap.h"

#include "PixelPipeline/DMGdiplusBitmap.h"
#include "PixelPipeline/Scaling/DMQorStretch.h"
#include "PixelPipeline/Values/PickPixels.h"

#include <QImage>

#include <algorithm>
#include <cstring>

namespace {

// In memory a pixel of any format begins with its blue, green and red.
template <int samplesPerPixel, int targetBytes>
void PutPixels(const std::uint8_t* samples, int count, std::uint8_t* target, bool inGray) {
    for (int i = 0; i < count; ++i) {
        std::uint32_t pixel = samples[0] * 0x010101u;
        if constexpr (samplesPerPixel == 3)
            pixel = inGray || targetBytes == 1 ? (samples[0] + samples[1] + samples[2]) / 3 * 0x010101u
                                               : samples[0] | samples[1] << 8 | samples[2] << 16;
        pixel |= 0xFF000000u;
        std::memcpy(target, &pixel, targetBytes);
        samples += samplesPerPixel;
        target += targetBytes;
    }
}

using PixelWriter = void (*)(const std::uint8_t*, int, std::uint8_t*, bool);

template <int samplesPerPixel>
PixelWriter GetPixelWriter(int targetBytes) {
    switch (targetBytes) {
    case 1:
        return PutPixels<samplesPerPixel, 1>;
    case 3:
        return PutPixels<samplesPerPixel, 3>;
    default:
        return PutPixels<samplesPerPixel, 4>;
    }
}

} // namespace

void ScaleBitmap(const DMGdiplusBitmap& bitmap, QImage& target, const RECT& place, Scaling scaling, bool inGray) {
    const SIZE size =
        scaling == Scaling::None ? SIZE{bitmap.GetWidth(), bitmap.GetHeight()} : SIZE{place.Width(), place.Height()};
    const int firstColumn = std::max(-place.left, 0), endColumn = std::min(size.cx, target.width() - place.left);
    if (size.cx <= 0 || size.cy <= 0 || firstColumn >= endColumn)
        return;

    const int samplesPerPixel = bitmap.GetSamplesPerPixel(), targetBytes = target.depth() / 8;
    const auto putPixels = samplesPerPixel == 1 ? GetPixelWriter<1>(targetBytes) : GetPixelWriter<3>(targetBytes);
    std::uint8_t* const bits = target.bits();
    const auto putRow = [&, stride = target.bytesPerLine()](int row, const std::uint8_t* samples) {
        const int targetRow = place.top + row;
        if (targetRow >= 0 && targetRow < target.height())
            putPixels(samples + firstColumn * samplesPerPixel, endColumn - firstColumn,
                      bits + stride * targetRow + (place.left + firstColumn) * targetBytes, inGray);
    };
    if (scaling == Scaling::Smooth)
        StretchBitmap(bitmap, size, putRow);
    else
        PickPixels(bitmap, size, putRow);
}
