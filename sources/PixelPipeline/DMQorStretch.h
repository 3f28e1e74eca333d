#pragma once

#include "PixelPipeline/RowTaker.h"
#include "Platform/Types.h"

class DMPixmap;

// Scales the whole source. Each pixel of a smaller picture is the mean of what it covers; a larger one is interpolated
// between the pixels. When one axis grows and the other does not, the nearest pixels are taken.
void StretchBitmap(const DMPixmap& source, SIZE size, const RowTaker& take);
