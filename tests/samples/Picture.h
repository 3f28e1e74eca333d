#pragma once

#include <cstddef>
#include <vector>

namespace samples {

// One channel of pixels, row by row
struct Picture {
    Picture(int columnCount, int rowCount, float value = 0)
        : columns(columnCount),
          rows(rowCount),
          pixels(static_cast<std::size_t>(columnCount) * static_cast<std::size_t>(rowCount), value) {}

    float& At(int column, int row) { return pixels[Index(column, row)]; }
    float At(int column, int row) const { return pixels[Index(column, row)]; }

    // Between the pixels; outside, the nearest edge. Smooth in value and slope, so enlarged pictures show no squares.
    float Sample(float column, float row) const;

    // Adds `value` on a disc, or an ellipse, whose edge is as soft as a pixel.
    void AddDisc(float column, float row, float width, float height, float value);

    // Means over a neighbourhood of about `radius` pixels
    Picture Blurred(float radius) const;

    int columns;
    int rows;
    std::vector<float> pixels;

private:
    std::size_t Index(int column, int row) const {
        return static_cast<std::size_t>(row) * static_cast<std::size_t>(columns) + static_cast<std::size_t>(column);
    }
};

} // namespace samples
