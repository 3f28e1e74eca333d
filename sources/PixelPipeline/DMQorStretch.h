#pragma once

class DMGdiplusBitmap;

// Scales the whole source to the size of the destination, which has as many samples per pixel. Each pixel of a smaller
// picture is the mean of what it covers; a larger one is interpolated between the pixels. When one axis grows and the
// other does not, the nearest pixels are taken.
void StretchBitmap(const DMGdiplusBitmap& source, DMGdiplusBitmap& destination);
