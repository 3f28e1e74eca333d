#pragma once

#include "Platform/Types.h"

#include <cstdint>
#include <span>

// Real coordinates become whole ones by rounding, halves away from zero. A rectangle rounds each of its edges.
POINT PointFToPoint(PointF point);
PointF PointToPointF(POINT point);
RECT RectFToRect(const RectF& rectangle);
RectF RectToRectF(const RECT& rectangle);

// Limits the value to what 16 bits can hold.
constexpr int ClampToShort(int value) {
    return value > INT16_MAX ? INT16_MAX : value < INT16_MIN ? INT16_MIN : value;
}

// Exchanges the two bytes of each word.
void SwapBytes16(std::span<std::uint16_t> words);
