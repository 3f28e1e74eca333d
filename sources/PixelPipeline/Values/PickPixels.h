#pragma once

#include "PixelPipeline/Scaling/RowTaker.h"
#include "Platform/Drawing/Geometry.h"

class DMPixmap;

// Repeats the pixels of the bitmap or leaves some out: column x of w shows column x * width / w, rounded down; rows
// likewise.
void PickPixels(const DMPixmap& source, SIZE size, const RowTaker& take);
