#include "PixelPipeline/Scaling/ShrinkBitmap.h"

#include "PixelPipeline/DMPixmap.h"
#include "PixelPipeline/Scaling/RowBands.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <vector>

// Areas are whole numbers here: each pixel of the source is as wide and as high as the destination has columns and
// rows, and each pixel of the destination as the source has.

namespace {

// Gets the mean of what a pixel covers from the sum of its samples, each times its area.
class AreaMean {
public:
    AreaMean(const DMPixmap& source, SIZE size) {
        const std::int64_t area = std::int64_t{source.GetWidth()} * source.GetHeight();
        if (IsRounded(source, size)) {
            share = 1.0 / static_cast<double>(area);
            half = static_cast<double>(area) / 2 + 0.25; // the quarter makes up for the inexact share
            return;
        }
        const std::uint64_t newArea = std::uint64_t(size.cx) * size.cy;
        constexpr int fractionBits = 24;
        shift = std::min<int>(std::bit_width(newArea) - 1, 31 - fractionBits);
        share = static_cast<double>((std::int64_t{1} << (fractionBits + shift)) / area) / (1 << fractionBits);
    }

    std::uint8_t Get(std::int64_t sum) const {
        return static_cast<std::uint8_t>((static_cast<double>(sum >> shift) + half) * share);
    }

private:
    // The means of large pictures are rounded. Those of small ones are cut off, which may make them a shade darker.
    static bool IsRounded(const DMPixmap& source, SIZE size) {
        constexpr std::int64_t mostGrayPixels = 8'388'607, mostColourPixels = 16'843'009;
        if (source.GetSamplesPerPixel() > 1)
            return std::int64_t{source.GetWidth()} * source.GetHeight() > mostColourPixels;
        const auto roundUp = [](int extent, int newExtent) {
            return static_cast<std::int64_t>(static_cast<float>(extent) / static_cast<float>(newExtent) + 0.999f) *
                   newExtent;
        };
        return roundUp(source.GetWidth(), size.cx) * roundUp(source.GetHeight(), size.cy) > mostGrayPixels;
    }

    int shift = 0;
    double half = 0;
    double share = 0;
};

class Shrinker {
public:
    Shrinker(const DMPixmap& source, SIZE size);

    void DrawRows(int firstRow, int endRow, const RowTaker& take) const;

private:
    // The right edge of a pixel of the destination, which cuts a pixel of the source.
    struct Edge {
        int sample;         // the first one of the pixel that is cut
        std::int64_t share; // of its width that lies to the left
    };

    void SumColumns(int row, std::span<std::uint32_t> sums) const;
    void CutRow(std::span<const std::uint32_t> columnSums, std::uint8_t* target) const;

    const DMPixmap& source;
    const SIZE size; // of the destination
    const AreaMean mean;
    std::vector<Edge> edges;
};

Shrinker::Shrinker(const DMPixmap& source, SIZE size) : source(source), size(size), mean(source, size) {
    for (std::int64_t column = 1; column <= size.cx; ++column) {
        const auto [pixel, share] = std::lldiv(column * source.GetWidth(), size.cx);
        edges.push_back({static_cast<int>(pixel) * source.GetSamplesPerPixel(), share});
    }
}

// Adds up what the row of the destination covers of each column, times its height.
void Shrinker::SumColumns(int row, std::span<std::uint32_t> sums) const {
    const std::int64_t pixelHeight = size.cy;
    const std::int64_t top = std::int64_t{row} * source.GetHeight(), bottom = top + source.GetHeight();
    const int sampleCount = source.GetWidth() * source.GetSamplesPerPixel();
    std::ranges::fill(sums, 0);
    for (std::int64_t sourceRow = top / pixelHeight; sourceRow * pixelHeight < bottom; ++sourceRow) {
        const auto height = static_cast<std::uint16_t>(std::min((sourceRow + 1) * pixelHeight, bottom) -
                                                       std::max(sourceRow * pixelHeight, top));
        const std::uint8_t* const samples = source.GetBits() + sourceRow * source.GetStride();
        for (int i = 0; i < sampleCount; ++i)
            sums[i] += static_cast<std::uint32_t>(samples[i] * height);
    }
}

// Of one sample of each pixel; the span begins with that of the first one.
void Shrinker::CutRow(std::span<const std::uint32_t> columnSums, std::uint8_t* target) const {
    const int samplesPerPixel = source.GetSamplesPerPixel();
    const std::int64_t pixelWidth = size.cx;
    const AreaMean localMean = mean; // which the target cannot overwrite, as far as the compiler knows
    std::int64_t sum = 0;
    int i = 0;
    for (const auto [cutSample, share] : edges) {
        for (; i < cutSample; i += samplesPerPixel)
            sum += columnSums[i] * pixelWidth;
        *target = localMean.Get(sum + columnSums[i] * share);
        sum = columnSums[i] * (pixelWidth - share);
        i += samplesPerPixel;
        target += samplesPerPixel;
    }
}

void Shrinker::DrawRows(int firstRow, int endRow, const RowTaker& take) const {
    const int samplesPerPixel = source.GetSamplesPerPixel();
    std::vector<std::uint32_t> columnSums((source.GetWidth() + 1) * samplesPerPixel); // the last edge cuts nothing
    std::vector<std::uint8_t> samples(std::size_t{1} * size.cx * samplesPerPixel);
    for (int row = firstRow; row < endRow; ++row) {
        SumColumns(row, columnSums);
        for (int sample = 0; sample < samplesPerPixel; ++sample)
            CutRow(std::span(columnSums).subspan(sample), samples.data() + sample);
        take(row, samples.data());
    }
}

} // namespace

void ShrinkBitmap(const DMPixmap& source, SIZE size, const RowTaker& take) {
    const Shrinker shrinker(source, size);
    const int sourceRowsPerRow = source.GetHeight() / size.cy + 1;
    ForEachBand(size.cy, source.GetWidth() * sourceRowsPerRow,
                [&](int firstRow, int endRow) { shrinker.DrawRows(firstRow, endRow, take); });
}
