#include "PixelPipeline/FrameRenderer.h"

#include "PixelPipeline/OverlaysAndShutters/DMOverlaySet.h"
#include "PixelPipeline/OverlaysAndShutters/DMShutter.h"
#include "PixelPipeline/Scaling/RowBands.h"
#include "PixelPipeline/Scaling/TurnedBitmap.h"
#include "PixelPipeline/Values/DMDicomLUT.h"
#include "PixelPipeline/Values/DMPixelLUT.h"
#include "PixelPipeline/Values/FramePixels.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr std::uint8_t white = 0xFF;

template <class Sample, class Map>
void MapAll(const std::uint8_t* source, std::ptrdiff_t sourceStep, std::uint8_t* target, int targetStep, int count,
            Map map) {
    for (int i = 0; i < count; ++i) {
        Sample sample;
        std::memcpy(&sample, source, sizeof sample);
        *target = map(sample);
        source += sourceStep;
        target += targetStep;
    }
}

// From YCbCr; in the picture the last of the three comes first.
void ConvertToRgb(std::uint8_t* pixels, int count) {
    const auto toSample = [](float value) { return static_cast<std::uint8_t>(std::clamp(value + 0.5f, 0.0f, 255.0f)); };
    for (std::uint8_t* pixel = pixels; pixel < pixels + 3 * count; pixel += 3) {
        const float red = static_cast<float>(pixel[0] - 128), blue = static_cast<float>(pixel[1] - 128);
        const float luminance = pixel[2];
        pixel[0] = toSample(luminance + 1.772f * blue);
        pixel[1] = toSample(luminance - 0.344136f * blue - 0.714136f * red);
        pixel[2] = toSample(luminance + 1.402f * red);
    }
}

} // namespace

int PictureContent::GetSamplesPerPixel() const {
    return pixels.IsColor() || !palette.empty() ? 3 : 1;
}

void FrameRenderer::Draw(const ShownLines& rows, const TurnedBitmap& bitmap) const {
    const int rowSize = columns.GetCount() * content.GetSamplesPerPixel();
    // An odd number of cache lines, so that pixels above each other do not compete for the same place in the cache
    const int stride = (rowSize + 63) / 64 * 64 | 64;
    const auto drawRow = [&](int index, std::uint8_t* target) { DrawRow(rows.first + index * rows.distance, target); };

    ForEachBand(rows.GetCount(), columns.GetCount(), [&](int firstRow, int endRow) {
        if (bitmap.FindRow(firstRow)) {
            for (int row = firstRow; row < endRow; ++row)
                drawRow(row, bitmap.FindRow(row));
            return;
        }
        std::vector<std::uint8_t> block(std::size_t{1} * (endRow - firstRow) * stride);
        for (int row = firstRow; row < endRow; ++row)
            drawRow(row, &block[std::size_t{1} * (row - firstRow) * stride]);
        bitmap.PutRows(firstRow, endRow, block.data(), stride);
    });
}

void FrameRenderer::DrawRow(int row, std::uint8_t* target) const {
    const int pixelCount = content.pixels.CountPixels(row) - columns.first;
    const int count = std::min((pixelCount + columns.distance - 1) / columns.distance, columns.GetCount());
    if (count <= 0)
        return;
    DrawPixels(row, count, target);
    if (content.overlays)
        DrawOverlays(row, count, target);
    if (!content.shutters.empty())
        DrawShutters(row, count, target);
}

template <class Map>
void FrameRenderer::MapSamples(int row, int sample, int count, std::uint8_t* target, Map map) const {
    const FramePixels& pixels = content.pixels;
    const std::ptrdiff_t pixelStep = pixels.GetPixelStep();
    const std::uint8_t* const source = pixels.GetRow(row) + columns.first * pixelStep + pixels.GetSampleOffset(sample);
    const auto mapAll = pixels.HasWords() ? MapAll<std::uint16_t, Map> : MapAll<std::uint8_t, Map>;
    mapAll(source, columns.distance * pixelStep, target, content.GetSamplesPerPixel(), count, map);
}

void FrameRenderer::DrawPixels(int row, int count, std::uint8_t* target) const {
    constexpr int colours = 3; // in the picture blue comes first
    if (content.GetSamplesPerPixel() == 1) {
        const std::uint8_t* const shades = content.shades.GetShades();
        const int overlayBits = content.overlays ? content.overlays->GetEmbeddedMask() : 0;
        if (overlayBits == 0)
            MapSamples(row, 0, count, target, [=](auto sample) { return shades[sample]; });
        else
            MapSamples(row, 0, count, target,
                       [=](auto sample) { return (sample & overlayBits) != 0 ? white : shades[sample]; });
    } else if (!content.palette.empty()) {
        for (int colour = 0; colour < colours; ++colour)
            MapSamples(row, 0, count, target + 2 - colour,
                       [&pixels = content.pixels, &lut = content.palette[colour]](auto sample) {
                           return lut.GetPaletteByte(pixels.ToValue(sample));
                       });
    } else {
        const int surplusBits = std::clamp(content.pixels.GetBitsStored() + content.pixels.GetValueShift() - 8, 0, 8);
        for (int colour = 0; colour < colours; ++colour)
            MapSamples(row, colour, count, target + 2 - colour,
                       [=](auto sample) { return static_cast<std::uint8_t>(sample >> surplusBits); });
        if (content.hasLuminance)
            ConvertToRgb(target, count);
    }
}

void FrameRenderer::DrawOverlays(int row, int count, std::uint8_t* target) const {
    const int samplesPerPixel = content.GetSamplesPerPixel();
    content.overlays->FindMarks(row, [&](int column) {
        const int index = (column - columns.first) / columns.distance;
        const bool isShown = column >= columns.first && (column - columns.first) % columns.distance == 0;
        if (isShown && index < count)
            std::memset(target + index * samplesPerPixel, white, samplesPerPixel);
    });
}

// The shapes have no dents: they hide both ends of a row, or all of it.
void FrameRenderer::DrawShutters(int row, int count, std::uint8_t* target) const {
    const auto isShuttered = [&](int index) { return IsShuttered(columns.first + index * columns.distance, row); };
    int first = 0, end = count;
    while (first < end && isShuttered(first))
        ++first;
    while (end > first && isShuttered(end - 1))
        --end;
    const int samplesPerPixel = content.GetSamplesPerPixel();
    std::memset(target, content.shutterShade, std::size_t{1} * first * samplesPerPixel);
    std::memset(target + end * samplesPerPixel, content.shutterShade, std::size_t{1} * (count - end) * samplesPerPixel);
}

bool FrameRenderer::IsShuttered(int column, int row) const {
    return std::ranges::any_of(content.shutters, [=](const auto* shutter) { return !shutter->IsInside(column, row); });
}
