#pragma once

class DMImage;

// Some machines archive each mammogram twice: finished for the reader, and the raw pixels, which are not shown. True
// for such raw pixels when the finished picture of the same view is loaded, so that nobody misses them.
bool IsRawOfShownMammogram(const DMImage& image);
