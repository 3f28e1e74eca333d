#pragma once

#include "Platform/Types.h"

class DMGdiplusBitmap;
class QImage;

enum class Scaling { None, Nearest, Smooth };

// Draws the bitmap so that it fills the place, as far as that lies in the target; without scaling, in its own size at
// the corner of the place. The target has 8, 24 or 32 bits a pixel. In gray, colours become their mean.
void ScaleBitmap(const DMGdiplusBitmap& bitmap, QImage& target, const RECT& place, Scaling scaling,
                 bool inGray = false);
