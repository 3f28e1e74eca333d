#pragma once

#include "PixelPipeline/Scaling/RowTaker.h"
#include "Platform/Drawing/Geometry.h"

class DMPixmap;

// Interpolates between the pixels of the smaller bitmap, which needs two rows and columns at least. The outermost
// pixels of both lie upon each other.
void MagnifyBitmap(const DMPixmap& source, SIZE size, const RowTaker& take);
