#pragma once

#include <cstdint>

// Places and sizes, with the field names and widths in which settings hold them.

using LONG = std::int32_t;

struct POINT {
    LONG x = 0;
    LONG y = 0;

    bool operator==(const POINT&) const = default;
};

struct SIZE {
    LONG cx = 0;
    LONG cy = 0;

    bool operator==(const SIZE&) const = default;
};

// Right and bottom lie just outside the rectangle.
struct RECT {
    LONG left = 0;
    LONG top = 0;
    LONG right = 0;
    LONG bottom = 0;

    constexpr LONG Width() const { return right - left; }
    constexpr LONG Height() const { return bottom - top; }
    constexpr bool IsEmpty() const { return right <= left || bottom <= top; }
    constexpr bool Contains(POINT point) const {
        return point.x >= left && point.x < right && point.y >= top && point.y < bottom;
    }
    bool operator==(const RECT&) const = default;
};

struct PointF {
    float x = 0;
    float y = 0;

    bool operator==(const PointF&) const = default;
};

struct SizeF {
    float width = 0;
    float height = 0;

    bool operator==(const SizeF&) const = default;
};

struct RectF {
    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;

    bool operator==(const RectF&) const = default;
};
