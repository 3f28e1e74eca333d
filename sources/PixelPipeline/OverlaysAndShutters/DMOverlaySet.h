#pragma once

#include "PixelPipeline/OverlaysAndShutters/DMOverlayPlane.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

class DMDataset;
class FramePixels;

// Everything that a data set draws over its image: overlay planes and curves.
class DMOverlaySet {
public:
    DMOverlaySet(const DMDataset& dataset, const FramePixels& pixels, int frameNumber);

    // Bits of the stored samples that are overlays themselves
    std::uint16_t GetEmbeddedMask() const { return embeddedMask; }

    // Calls back for each column of the image that is drawn on in this row, for some more than once.
    void FindMarks(int row, const std::function<void(int column)>& found) const;

private:
    void ReadPlane(const DMDataset& dataset, std::uint32_t group, const FramePixels& pixels, int frameNumber);
    void ReadCurve(const DMDataset& dataset, std::uint32_t group);

    using Curve = std::span<const std::uint16_t>; // column and row of each point
    void FindCurveMarks(const Curve& curve, int row, const std::function<void(int column)>& found) const;

    const int columns; // of the image
    std::vector<DMOverlayPlane> planes;
    std::vector<Curve> curves;
    std::uint16_t embeddedMask = 0;
};
