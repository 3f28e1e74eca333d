#include "PixelPipeline/DMQorStretch.h"

#include "PixelPipeline/DMPixmap.h"
#include "PixelPipeline/MagnifyBitmap.h"
#include "PixelPipeline/PickPixels.h"
#include "PixelPipeline/ShrinkBitmap.h"

#include <algorithm>

void StretchBitmap(const DMPixmap& source, SIZE size, const RowTaker& take) {
    const bool isWider = size.cx > source.GetWidth(), isHigher = size.cy > source.GetHeight();
    const bool isSmaller = size.cx < source.GetWidth() || size.cy < source.GetHeight();
    const bool hasNeighbours = source.GetWidth() > 1 && source.GetHeight() > 1; // to interpolate between
    if (isWider != isHigher || (!isSmaller && !hasNeighbours))
        PickPixels(source, size, take);
    else if (isSmaller)
        ShrinkBitmap(source, size, take);
    else
        MagnifyBitmap(source, size, take);
}

void StretchBitmap(const DMPixmap& source, DMPixmap& destination) {
    const SIZE size{destination.GetWidth(), destination.GetHeight()};
    std::uint8_t* const target = destination.GetBits();
    StretchBitmap(source, size, [&](int row, const std::uint8_t* samples) {
        std::copy_n(samples, size.cx * destination.GetSamplesPerPixel(),
                    target + std::ptrdiff_t{row} * destination.GetStride());
    });
}
