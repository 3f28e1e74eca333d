#pragma once

#include "PixelPipeline/Scaling/RowTaker.h"
#include "Platform/Drawing/Geometry.h"

class DMPixmap;

// Scales the whole source, each axis by itself: where it becomes smaller, each pixel is the mean of what it covers, so
// that nothing gets lost; where it becomes larger, it is interpolated between the pixels.
void StretchBitmap(const DMPixmap& source, SIZE size, const RowTaker& take);
