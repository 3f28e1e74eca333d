#pragma once

#include <cstdint>
#include <functional>

// Works on a picture band by band, on all cores when there are enough pixels to make up for waking them. Bands are no
// higher than this.
constexpr int bandHeight = 64;

void ForEachBand(int rows, int pixelsPerRow, const std::function<void(int firstRow, int endRow)>& work);
