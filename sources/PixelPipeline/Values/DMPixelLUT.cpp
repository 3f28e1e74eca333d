#include "PixelPipeline/Values/DMPixelLUT.h"

#include "PixelPipeline/Values/FramePixels.h"
#include "PixelPipeline/Values/GrayStages.h"
#include "StudyDataModel/Looks/DMWindowLevel.h"

#include <algorithm>
#include <cmath>

namespace {

// Between the stages a gray value lies between 0 (black) and this.
constexpr std::int64_t white = 65535;

double RoundAwayFromZero(double value) {
    return value < 0 ? std::floor(value) : std::ceil(value);
}

// The line from black to white that a window draws through the values of the modality.
class WindowStage {
public:
    WindowStage(const DMWindowLevel& window, bool hasWholeValues)
        : lowest(window.GetCenter() - window.GetWidth() / 2),
          highest(window.GetCenter() + window.GetWidth() / 2),
          slope(white / window.GetWidth()),
          offset(-lowest * slope) {
        if (!hasWholeValues)
            return;
        // A whole value stands for all that are rounded to it.
        lowest = RoundAwayFromZero(lowest);
        highest = RoundAwayFromZero(highest);
        offset = white - (window.GetCenter() + 0.5 + (window.GetWidth() + 0.5) / 2) * slope;
        if (slope <= 1 || slope >= 320)
            return;
        // A line of two decimals is exact enough.
        unit = 100;
        slope = std::trunc(slope * unit);
        offset = std::trunc(offset * unit);
    }

    double GetLowest() const { return lowest; }

    std::int64_t Apply(double value) const {
        if (value > highest)
            return white;
        const double gray = (value * slope + offset) / unit;
        return value >= lowest && gray > 0 ? static_cast<std::int64_t>(std::min<double>(gray, white)) : 0;
    }

private:
    double lowest;
    double highest;
    double slope;
    double offset;
    double unit = 1;
};

// The window stretches the table over other values than those that it was made for. Beyond its ends its first and last
// entry hold.
std::int64_t ApplyVoiLut(const DMDicomLUT& lut, double value, double lowest, double width) {
    const double index = (std::max(value, lowest) - lowest) * lut.GetCount() / width;
    return lut.GetEntry(index < lut.GetCount() ? static_cast<int>(index) : lut.GetCount() - 1);
}

std::int64_t ApplyPresentationLut(const DMDicomLUT& lut, std::int64_t gray, std::int64_t range) {
    const auto index = std::clamp<std::int64_t>(gray * lut.GetCount() / range, 0, lut.GetCount() - 1);
    return std::int64_t{lut.GetEntry(static_cast<int>(index))} << (16 - lut.GetBits());
}

} // namespace

DMPixelLUT::DMPixelLUT(const FramePixels& pixels, const GrayStages& stages, const DMWindowLevel& window,
                       bool inverted) {
    const bool isMask = pixels.GetBitsStored() == 1; // of black and white, between which nothing lies
    const WindowStage windowStage(window, stages.CountDecimals() == 0 && !isMask);
    const DMDicomLUT& voiLut = stages.voiLut;
    const std::int64_t brightest = voiLut.IsEmpty() ? white + 1 : voiLut.GetLargest();

    const int valueCount = pixels.GetValueMask() + 1;
    for (int sample = 0; sample < valueCount; ++sample) {
        const double value = stages.ToModality(pixels.ToValue(static_cast<std::uint16_t>(sample)), pixels.IsSigned());
        std::int64_t gray = voiLut.IsEmpty() ? windowStage.Apply(value)
                                             : ApplyVoiLut(voiLut, value, windowStage.GetLowest(), window.GetWidth());
        if (!stages.presentationLut.IsEmpty())
            gray = ApplyPresentationLut(stages.presentationLut, gray, brightest);
        else
            gray = gray * (white + 1) / brightest;
        gray = std::clamp<std::int64_t>(gray, 0, white);
        shades[sample] = static_cast<std::uint8_t>((inverted ? white - gray : gray) >> 8);
    }
    // Bits above the value, such as those of overlays, do not change the shade.
    for (int sample = valueCount; sample <= white; ++sample)
        shades[sample] = shades[sample - valueCount];
}
