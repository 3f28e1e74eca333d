#include "PixelPipeline/Values/PickPixels.h"

#include "PixelPipeline/DMPixmap.h"
#include "PixelPipeline/Scaling/RowBands.h"

#include <cstring>
#include <vector>

namespace {

template <int samplesPerPixel>
void CopyPixels(const std::uint8_t* source, const std::vector<int>& offsets, std::uint8_t* target) {
    for (const int offset : offsets) {
        std::memcpy(target, source + offset, samplesPerPixel);
        target += samplesPerPixel;
    }
}

} // namespace

void PickPixels(const DMPixmap& source, SIZE size, const RowTaker& take) {
    const int samplesPerPixel = source.GetSamplesPerPixel();
    std::vector<int> offsets(size.cx);
    for (int x = 0; x < size.cx; ++x)
        offsets[x] = static_cast<int>(std::int64_t{x} * source.GetWidth() / size.cx) * samplesPerPixel;
    const auto copyPixels = samplesPerPixel == 1 ? CopyPixels<1> : CopyPixels<3>;

    ForEachBand(size.cy, size.cx, [&](int firstRow, int endRow) {
        std::vector<std::uint8_t> samples(offsets.size() * samplesPerPixel);
        std::int64_t pickedRow = -1;
        for (int row = firstRow; row < endRow; ++row) {
            const std::int64_t sourceRow = std::int64_t{row} * source.GetHeight() / size.cy;
            if (sourceRow != std::exchange(pickedRow, sourceRow))
                copyPixels(source.GetBits() + sourceRow * source.GetStride(), offsets, samples.data());
            take(row, samples.data());
        }
    });
}
