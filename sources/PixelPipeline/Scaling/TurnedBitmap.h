#pragma once

#include <cstddef>
#include <cstdint>

class DMPixmap;

// How an image lies in its picture: turned clockwise by quarter turns, then mirrored left to right.
struct Orientation {
    int quarterTurns = 0; // 0 to 3
    bool mirror = false;

    bool IsUpright() const { return quarterTurns % 2 == 0; } // rows of the image are rows of the picture, not columns
    bool ReversesColumns() const;                            // the first one stands at the right or at the bottom
    bool ReversesRows() const;                               // likewise

    bool operator==(const Orientation&) const = default;
};

// Puts the rows of an image into the bitmap that shows it.
class TurnedBitmap {
public:
    TurnedBitmap(DMPixmap& bitmap, const Orientation& orientation, int pixelsPerRow);

    // Where the pixels of a row stand side by side in their own order; null when they do not.
    std::uint8_t* FindRow(int row) const;
    // From a block of rows that begin at multiples of the stride.
    void PutRows(int firstRow, int endRow, const std::uint8_t* block, std::ptrdiff_t stride) const;

private:
    std::uint8_t* FindPixel(int row, int column) const { return firstPixel + row * rowStep + column * columnStep; }

    const int samplesPerPixel;
    const int pixelsPerRow;
    const bool isUpright;
    std::uint8_t* firstPixel;
    std::ptrdiff_t columnStep; // in bytes, from a pixel to the next one of its row
    std::ptrdiff_t rowStep;
};
