#include "PixelPipeline/Scaling/TurnedBitmap.h"

#include "PixelPipeline/DMPixmap.h"

#include <cstring>

namespace {

template <int bytes>
void CopyPixels(const std::uint8_t* source, std::ptrdiff_t sourceStep, std::uint8_t* target, std::ptrdiff_t targetStep,
                int count) {
    for (int i = 0; i < count; ++i) {
        std::memcpy(target, source, bytes);
        source += sourceStep;
        target += targetStep;
    }
}

} // namespace

// A quarter turn makes columns out of rows, which the mirror then exchanges instead.
bool Orientation::ReversesColumns() const {
    return IsUpright() ? mirror != (quarterTurns == 2) : quarterTurns == 3;
}

bool Orientation::ReversesRows() const {
    return IsUpright() ? quarterTurns == 2 : mirror != (quarterTurns == 1);
}

TurnedBitmap::TurnedBitmap(DMPixmap& bitmap, const Orientation& orientation, int pixelsPerRow)
    : samplesPerPixel(bitmap.GetSamplesPerPixel()),
      pixelsPerRow(pixelsPerRow),
      isUpright(orientation.IsUpright()),
      firstPixel(bitmap.GetBits()),
      columnStep(isUpright ? samplesPerPixel : bitmap.GetStride()),
      rowStep(isUpright ? bitmap.GetStride() : samplesPerPixel) {
    if (orientation.ReversesColumns()) {
        firstPixel += (pixelsPerRow - 1) * columnStep;
        columnStep = -columnStep;
    }
    if (orientation.ReversesRows()) {
        firstPixel += ((isUpright ? bitmap.GetHeight() : bitmap.GetWidth()) - 1) * rowStep;
        rowStep = -rowStep;
    }
}

std::uint8_t* TurnedBitmap::FindRow(int row) const {
    return columnStep == samplesPerPixel ? FindPixel(row, 0) : nullptr;
}

// Goes along the rows of the bitmap, so that neighbours in memory are written together.
void TurnedBitmap::PutRows(int firstRow, int endRow, const std::uint8_t* block, std::ptrdiff_t stride) const {
    const auto copyPixels = samplesPerPixel == 1 ? CopyPixels<1> : CopyPixels<3>;
    if (isUpright)
        for (int row = firstRow; row < endRow; ++row)
            copyPixels(block + (row - firstRow) * stride, samplesPerPixel, FindPixel(row, 0), columnStep, pixelsPerRow);
    else
        for (int column = 0; column < pixelsPerRow; ++column)
            copyPixels(block + column * samplesPerPixel, stride, FindPixel(firstRow, column), rowStep,
                       endRow - firstRow);
}
