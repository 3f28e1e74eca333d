#include "samples/Marker.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

namespace samples {

namespace {

// Corners of one stroke, on a grid 4 wide and 6 high
using Stroke = std::vector<std::pair<float, float>>;

const std::map<char, Stroke> strokes{
    {'C', {{4, 1}, {3, 0}, {1, 0}, {0, 1}, {0, 5}, {1, 6}, {3, 6}, {4, 5}}},
    {'L', {{0, 0}, {0, 6}, {4, 6}}},
    {'M', {{0, 6}, {0, 0}, {2, 3}, {4, 0}, {4, 6}}},
    {'O', {{1, 0}, {3, 0}, {4, 1}, {4, 5}, {3, 6}, {1, 6}, {0, 5}, {0, 1}, {1, 0}}},
    {'R', {{0, 6}, {0, 0}, {3, 0}, {4, 1}, {4, 2}, {3, 3}, {0, 3}, {2, 3}, {4, 6}}},
};

float DistanceToLine(float x, float y, std::pair<float, float> a, std::pair<float, float> b) {
    const float dx = b.first - a.first, dy = b.second - a.second;
    const float along = std::clamp(((x - a.first) * dx + (y - a.second) * dy) / (dx * dx + dy * dy), 0.0f, 1.0f);
    return std::hypot(x - a.first - along * dx, y - a.second - along * dy);
}

} // namespace

void DrawMarker(Picture& picture, std::string_view text, float left, float top, float height, float value) {
    const float unit = height / 6;
    constexpr float halfThickness = 0.55f;
    for (const char letter : text) {
        const Stroke& stroke = strokes.at(letter);
        const int firstRow = std::max(0, static_cast<int>(top - unit));
        const int lastRow = std::min(picture.rows - 1, static_cast<int>(top + 7 * unit));
        const int firstColumn = std::max(0, static_cast<int>(left - unit));
        const int lastColumn = std::min(picture.columns - 1, static_cast<int>(left + 5 * unit));
        for (int row = firstRow; row <= lastRow; ++row)
            for (int column = firstColumn; column <= lastColumn; ++column) {
                const float x = (static_cast<float>(column) - left) / unit;
                const float y = (static_cast<float>(row) - top) / unit;
                float distance = 10;
                for (std::size_t corner = 1; corner < stroke.size(); ++corner)
                    distance = std::min(distance, DistanceToLine(x, y, stroke[corner - 1], stroke[corner]));
                const float share = std::clamp((halfThickness - distance) * unit + 0.5f, 0.0f, 1.0f);
                float& pixel = picture.At(column, row);
                pixel += (value - pixel) * share;
            }
        left += 6 * unit;
    }
}

} // namespace samples
