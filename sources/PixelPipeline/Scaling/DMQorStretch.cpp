#include "PixelPipeline/Scaling/DMQorStretch.h"

#include "PixelPipeline/DMGdiplusBitmap.h"
#include "PixelPipeline/Scaling/MagnifyBitmap.h"
#include "PixelPipeline/Scaling/ShrinkBitmap.h"
#include "PixelPipeline/Values/PickPixels.h"

#include <algorithm>

namespace {

void Enlarge(const DMPixmap& source, SIZE size, const RowTaker& take) {
    const bool hasNeighbours = source.GetWidth() > 1 && source.GetHeight() > 1; // to interpolate between
    (hasNeighbours ? MagnifyBitmap : PickPixels)(source, size, take);
}

DMGdiplusBitmap Shrink(const DMPixmap& source, SIZE size) {
    const int samplesPerPixel = source.GetSamplesPerPixel();
    DMGdiplusBitmap smaller;
    smaller.Create(size.cy, size.cx, samplesPerPixel);
    ShrinkBitmap(source, size, [&, bits = smaller.GetBits()](int row, const std::uint8_t* samples) {
        std::copy_n(samples, size.cx * samplesPerPixel, bits + std::ptrdiff_t{row} * smaller.GetStride());
    });
    return smaller;
}

} // namespace

void StretchBitmap(const DMPixmap& source, SIZE size, const RowTaker& take) {
    const SIZE sourceSize{source.GetWidth(), source.GetHeight()};
    const SIZE smaller{std::min(size.cx, sourceSize.cx), std::min(size.cy, sourceSize.cy)};
    if (smaller == sourceSize)
        Enlarge(source, size, take);
    else if (smaller == size)
        ShrinkBitmap(source, size, take);
    else
        Enlarge(Shrink(source, smaller), size, take);
}
