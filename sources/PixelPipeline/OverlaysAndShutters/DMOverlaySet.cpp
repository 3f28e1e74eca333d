#include "PixelPipeline/OverlaysAndShutters/DMOverlaySet.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "PixelPipeline/Values/FramePixels.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

constexpr auto SUCCESS = DMBasicErrorCode::SUCCESS;

// There may be 16 groups of each kind, with even numbers.
constexpr std::uint32_t firstOverlayGroup = 0x60000000, firstCurveGroup = 0x50000000;
constexpr std::uint32_t groupCount = 16, groupStep = 0x00020000;

// Elements of an overlay group
constexpr std::uint32_t overlayRows = 0x0010, overlayColumns = 0x0011, overlayOrigin = 0x0050;
constexpr std::uint32_t numberOfDrawings = 0x0015, firstDrawnFrame = 0x0051;
constexpr std::uint32_t overlayBitPosition = 0x0102, overlayData = 0x3000;

// Elements of a curve group
constexpr std::uint32_t curveDimensions = 0x0005, numberOfPoints = 0x0010;
constexpr std::uint32_t dataValueRepresentation = 0x0103, curveData = 0x3000;

// Which of the group's drawings belongs to the frame. A single one is for all frames, unless it names its own.
std::optional<std::size_t> FindDrawing(const DMDataset& dataset, std::uint32_t group, int frameNumber) {
    std::int32_t count = 1;
    std::uint16_t firstFrame = 1;
    dataset.FindSint32(group + numberOfDrawings, count);
    const bool namesFrame = dataset.FindUint16(group + firstDrawnFrame, firstFrame) == SUCCESS;
    if (count <= 1 && !namesFrame)
        return 0;
    const int index = frameNumber - firstFrame;
    return index >= 0 && index < std::max(count, 1) ? std::optional<std::size_t>(index) : std::nullopt;
}

} // namespace

DMOverlaySet::DMOverlaySet(const DMDataset& dataset, const FramePixels& pixels, int frameNumber)
    : columns(pixels.GetColumns()) {
    for (std::uint32_t i = 0; i < groupCount; ++i) {
        ReadPlane(dataset, firstOverlayGroup + i * groupStep, pixels, frameNumber);
        ReadCurve(dataset, firstCurveGroup + i * groupStep);
    }
}

void DMOverlaySet::ReadPlane(const DMDataset& dataset, std::uint32_t group, const FramePixels& pixels,
                             int frameNumber) {
    std::uint16_t position = 0;
    if (dataset.FindUint16(group + overlayBitPosition, position) != SUCCESS)
        return;
    std::span<const std::uint16_t> words, origin;
    if (dataset.FindWordArray(group + overlayData, words) != SUCCESS) {
        const int valueBits = pixels.GetValueMask() >> pixels.GetValueShift() << pixels.GetValueShift();
        if (position < 16)
            embeddedMask |= static_cast<std::uint16_t>(1 << position & ~valueBits);
        return;
    }
    const auto drawing = FindDrawing(dataset, group, frameNumber);
    if (!drawing)
        return;
    std::uint16_t rows = 0, columns = 0;
    dataset.FindUint16OrDefault(group + overlayRows, rows, static_cast<std::uint16_t>(pixels.GetRows()));
    dataset.FindUint16OrDefault(group + overlayColumns, columns, static_cast<std::uint16_t>(pixels.GetColumns()));
    dataset.FindWordArray(group + overlayOrigin, origin);
    // The image begins in row 1 and column 1.
    const auto fromZero = [&](std::size_t i) {
        return i < origin.size() ? static_cast<std::int16_t>(origin[i]) - 1 : 0;
    };
    planes.emplace_back(words, *drawing, columns, rows, fromZero(1), fromZero(0));
}

void DMOverlaySet::ReadCurve(const DMDataset& dataset, std::uint32_t group) {
    std::uint16_t points = 0, dimensions = 0, representation = 0;
    Curve curve;
    dataset.FindUint16(group + numberOfPoints, points);
    dataset.FindUint16(group + curveDimensions, dimensions);
    dataset.FindUint16(group + dataValueRepresentation, representation);
    const bool hasWords = representation == 0;
    if (dimensions == 2 && hasWords && dataset.FindWordArray(group + curveData, curve) == SUCCESS &&
        curve.size() == 2u * points)
        curves.push_back(curve);
}

void DMOverlaySet::FindMarks(int row, const std::function<void(int column)>& found) const {
    for (const DMOverlayPlane& plane : planes)
        plane.FindMarks(row, found);
    for (const Curve& curve : curves)
        FindCurveMarks(curve, row, found);
}

void DMOverlaySet::FindCurveMarks(const Curve& curve, int row, const std::function<void(int column)>& found) const {
    for (std::size_t i = 0; i + 3 < curve.size(); i += 2) {
        const int x0 = curve[i], y0 = curve[i + 1], x1 = curve[i + 2], y1 = curve[i + 3];
        if (row < std::min(y0, y1) || row > std::max(y0, y1))
            continue;
        if (x0 == x1) {
            found(x0);
            continue;
        }
        const double slope = double(y1 - y0) / (x1 - x0);
        int first = std::min(x0, x1), end = std::min(std::max(x0, x1), columns);
        if (slope != 0) { // only near the place where the line crosses the row
            const double crossing = x0 + (row - y0) / slope, reach = std::abs(0.5 / slope) + 1;
            first = std::max(first, static_cast<int>(crossing - reach));
            end = std::min(end, static_cast<int>(crossing + reach) + 1);
        }
        for (int column = first; column < end; ++column)
            if (std::abs((column - x0) * slope + y0 - row) <= 0.5)
                found(column);
    }
}
