#pragma once

#include <functional>

// Works on a picture band by band, on all cores when there are enough pixels to make up for waking them.
void ForEachBand(int rows, int pixelsPerRow, const std::function<void(int firstRow, int endRow)>& work);
