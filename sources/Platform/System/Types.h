#pragma once

#include <cstdint>

// Plain values with the field names and widths in which stored settings and interfaces hold them.

using BYTE = std::uint8_t;
using WORD = std::uint16_t;
using DWORD = std::uint32_t;
using LONG = std::int32_t;

// 0x00BBGGRR
using COLORREF = DWORD;

constexpr COLORREF RGB(int red, int green, int blue) {
    return static_cast<COLORREF>((red & 0xff) | (green & 0xff) << 8 | (blue & 0xff) << 16);
}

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

// A font as settings store it: all 60 bytes, in this order.
struct LOGFONT {
    LONG lfHeight = 0; // positive: height of the cell, negative: height of the characters
    LONG lfWidth = 0;
    LONG lfEscapement = 0;
    LONG lfOrientation = 0;
    LONG lfWeight = 0;
    BYTE lfItalic = 0;
    BYTE lfUnderline = 0;
    BYTE lfStrikeOut = 0;
    BYTE lfCharSet = 0;
    BYTE lfOutPrecision = 0;
    BYTE lfClipPrecision = 0;
    BYTE lfQuality = 0;
    BYTE lfPitchAndFamily = 0;
    char lfFaceName[32] = {};

    bool operator==(const LOGFONT&) const = default;
};
static_assert(sizeof(LOGFONT) == 60);
