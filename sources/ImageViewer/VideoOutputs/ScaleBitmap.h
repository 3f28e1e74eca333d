#pragma once

#include "Platform/Drawing/Geometry.h"

class DMGdiplusBitmap;
class QImage;

enum class Scaling { None, Nearest, Smooth };

// The fast way to scale a picture: up to double size it repeats pixels. It never leaves one out, which may be all that
// is to be seen of a microcalcification.
inline Scaling ChooseFastScaling(SIZE size, SIZE newSize) {
    const bool isSmaller = newSize.cx < size.cx || newSize.cy < size.cy;
    return isSmaller || newSize.cx > 2 * size.cx ? Scaling::Smooth : Scaling::Nearest;
}

// Draws the bitmap so that it fills the place, as far as that lies in the target; without scaling, in its own size at
// the corner of the place. The target has 8, 24 or 32 bits a pixel. In gray, colours become their mean.
void ScaleBitmap(const DMGdiplusBitmap& bitmap, QImage& target, const RECT& place, Scaling scaling,
                 bool inGray = false);
