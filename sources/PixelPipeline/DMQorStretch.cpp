#include "PixelPipeline/DMQorStretch.h"

#include "PixelPipeline/DMGdiplusBitmap.h"
#include "PixelPipeline/MagnifyBitmap.h"
#include "PixelPipeline/ShrinkBitmap.h"
#include "Platform/Drawing.h"

#include <algorithm>

namespace {

void TakeNearestPixels(const DMGdiplusBitmap& source, DMGdiplusBitmap& destination) {
    const int width = destination.GetWidth(), height = destination.GetHeight();
    const QImage scaled = platform::StretchNearest(source.GetGdiplusBitmap(),
                                                   {0, 0, source.GetWidth(), source.GetHeight()}, {width, height});
    for (int row = 0; row < height; ++row)
        std::copy_n(scaled.constScanLine(row), width * destination.GetSamplesPerPixel(),
                    destination.GetBits() + std::size_t{1} * row * destination.GetStride());
}

} // namespace

void StretchBitmap(const DMGdiplusBitmap& source, DMGdiplusBitmap& destination) {
    const bool isWider = destination.GetWidth() > source.GetWidth();
    const bool isHigher = destination.GetHeight() > source.GetHeight();
    const bool isSmaller = destination.GetWidth() < source.GetWidth() || destination.GetHeight() < source.GetHeight();
    const bool hasNeighbours = source.GetWidth() > 1 && source.GetHeight() > 1; // to interpolate between
    if (isWider != isHigher || (!isSmaller && !hasNeighbours))
        TakeNearestPixels(source, destination);
    else if (isSmaller)
        ShrinkBitmap(source, destination);
    else
        MagnifyBitmap(source, destination);
}
