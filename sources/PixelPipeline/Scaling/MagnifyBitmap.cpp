#include "PixelPipeline/Scaling/MagnifyBitmap.h"

#include "PixelPipeline/DMPixmap.h"
#include "PixelPipeline/Scaling/RowBands.h"

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

namespace {

// A place between two neighbours of the source, in parts of their distance.
struct Place {
    int first;
    std::uint32_t distance; // from the first
};

// Where a row or column of the destination lies between those of the source
Place FindPlace(int line, int extent, int sourceExtent) {
    const std::int64_t position = std::int64_t{line} * (sourceExtent - 1), parts = extent - 1;
    const int first = std::min(static_cast<int>(position / parts), sourceExtent - 2);
    return {first, static_cast<std::uint32_t>(position - first * parts)};
}

// How much of the two rows around it a row of the destination has
struct RowWeights {
    std::uint32_t first;
    std::uint32_t second;
};

void Blend(std::span<const std::uint32_t> first, std::span<const std::uint32_t> second, RowWeights weights,
           std::uint8_t* target) {
    for (std::size_t i = 0; i < first.size(); ++i)
        target[i] = static_cast<std::uint8_t>((first[i] * weights.first + second[i] * weights.second) >> 24);
}

class Magnifier {
public:
    Magnifier(const DMPixmap& source, SIZE size);

    void DrawRows(int firstRow, int endRow, const RowTaker& take) const;

private:
    using Samples = std::vector<std::uint32_t>;

    RowWeights GetRowWeights(std::uint32_t distance) const;
    void WidenRow(int sourceRow, Samples& samples) const; // to the columns of the destination

    const DMPixmap& source;
    const SIZE size;                 // of the destination
    const std::uint32_t rowParts;    // of the distance between two rows
    const std::uint32_t columnParts; // of the distance between two columns
    const long double unit;          // rowParts * columnParts of it are 1 in 24 binary places
    std::vector<Place> columns;      // with the first sample of the column
};

Magnifier::Magnifier(const DMPixmap& source, SIZE size)
    : source(source),
      size(size),
      rowParts(size.cy - 1),
      columnParts(size.cx - 1),
      unit((1 << 24) / (static_cast<long double>(rowParts) * columnParts)) {
    for (int column = 0; column < size.cx; ++column) {
        columns.push_back(FindPlace(column, size.cx, source.GetWidth()));
        columns.back().first *= source.GetSamplesPerPixel();
    }
}

RowWeights Magnifier::GetRowWeights(std::uint32_t distance) const {
    const auto toWeight = [&](std::uint32_t parts) { return static_cast<std::uint32_t>(unit * parts); };
    const std::uint32_t first = toWeight(rowParts - distance), all = toWeight(rowParts);
    if (source.GetSamplesPerPixel() > 1)
        return {first, all - first};
    if (const int ratio = static_cast<int>(columnParts) / (source.GetWidth() - 1); ratio >= 4 && ratio <= 16)
        return {first, toWeight(distance)};
    // Next to a row of the source its neighbour would only blur it.
    constexpr int nearby = 64;
    if (first <= all / nearby)
        return {0, all};
    return all - first <= all / nearby ? RowWeights{all, 0} : RowWeights{first, all - first};
}

void Magnifier::WidenRow(int sourceRow, Samples& samples) const {
    const std::uint8_t* const pixels = source.GetBits() + std::ptrdiff_t{sourceRow} * source.GetStride();
    const int samplesPerPixel = source.GetSamplesPerPixel();
    const std::uint32_t parts = columnParts;
    for (int sample = 0; sample < samplesPerPixel; ++sample) {
        const std::uint8_t* const first = pixels + sample;
        const std::uint8_t* const second = first + samplesPerPixel;
        std::uint32_t* next = samples.data() + sample;
        for (const auto [start, distance] : columns) {
            *next = first[start] * (parts - distance) + second[start] * distance;
            next += samplesPerPixel;
        }
    }
}

void Magnifier::DrawRows(int firstRow, int endRow, const RowTaker& take) const {
    Samples first(columns.size() * source.GetSamplesPerPixel()), second(first.size());
    std::vector<std::uint8_t> blended(first.size());
    int widenedRow = -2; // held by first; second holds the one after it
    for (int row = firstRow; row < endRow; ++row) {
        const auto [sourceRow, distance] = FindPlace(row, size.cy, source.GetHeight());
        if (sourceRow == widenedRow + 1)
            first.swap(second);
        else if (sourceRow != widenedRow)
            WidenRow(sourceRow, first);
        if (sourceRow != widenedRow)
            WidenRow(sourceRow + 1, second);
        widenedRow = sourceRow;

        Blend(first, second, GetRowWeights(distance), blended.data());
        take(row, blended.data());
    }
}

} // namespace

void MagnifyBitmap(const DMPixmap& source, SIZE size, const RowTaker& take) {
    const Magnifier magnifier(source, size);
    ForEachBand(size.cy, size.cx, [&](int firstRow, int endRow) { magnifier.DrawRows(firstRow, endRow, take); });
}
