#include "PixelPipeline/DMQorStretch.h"

#include "PixelPipeline/DMPixmap.h"
#include "PixelPipeline/MagnifyBitmap.h"
#include "PixelPipeline/PickPixels.h"
#include "PixelPipeline/ShrinkBitmap.h"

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
