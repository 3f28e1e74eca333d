#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>

// Drawings of an image that its data set keeps as one bit for each pixel, row by row, 16 bits in a word.
class DMOverlayPlane {
public:
    // The words stay owned by the data set. They may hold several drawings, one after the other without a gap. Left and
    // top are the image pixel under the first bit.
    DMOverlayPlane(std::span<const std::uint16_t> words, std::size_t drawing, int columns, int rows, int left, int top)
        : words(words), firstBit(drawing * columns * rows), columns(columns), rows(rows), left(left), top(top) {}

    // Calls back for each column of the image that is drawn on in this row.
    void FindMarks(int row, const std::function<void(int column)>& found) const;

private:
    std::span<const std::uint16_t> words;
    std::size_t firstBit;
    int columns;
    int rows;
    int left;
    int top;
};
