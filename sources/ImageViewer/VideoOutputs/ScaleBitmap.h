#pragma once

#include "Platform/Types.h"

class DMGdiplusBitmap;
class QImage;

enum class Scaling { None, Nearest, Smooth };

// The fast way to scale a picture: only strong magnification is worth more than repeating pixels or leaving some out.
inline Scaling ChooseFastScaling(int width, int newWidth, Scaling magnification) {
    return newWidth > 2 * width ? magnification : Scaling::Nearest;
}

// Draws the bitmap so that it fills the place, as far as that lies in the target; without scaling, in its own size at
// the corner of the place. The target has 8, 24 or 32 bits a pixel. In gray, colours become their mean.
void ScaleBitmap(const DMGdiplusBitmap& bitmap, QImage& target, const RECT& place, Scaling scaling,
                 bool inGray = false);
