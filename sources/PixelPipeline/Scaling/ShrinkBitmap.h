#pragma once

#include "PixelPipeline/Scaling/RowTaker.h"
#include "Platform/Drawing/Geometry.h"

class DMPixmap;

// Makes each pixel of the smaller bitmap the mean of what it covers, parts of pixels counting by their area.
void ShrinkBitmap(const DMPixmap& source, SIZE size, const RowTaker& take);
