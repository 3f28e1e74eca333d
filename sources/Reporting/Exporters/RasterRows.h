#pragma once

#include <optional>

class QImage;
class QIODevice;

// Pages go into files without a copy of them: one row after the other, as blue, green and red bytes or as gray ones.

struct RasterRows {
    bool colour = false;
    int width = 0;       // pixels written of each row
    int bytesPerRow = 0; // what they leave free is 0
    bool bottomUp = false;
};

bool HasKnownRows(const QImage& page); // 8 bits of gray, 24 or 32 bits of colour
bool WriteRows(QIODevice& file, const QImage& page, const RasterRows& rows);
