#include "PixelPipeline/Values/GrayStages.h"

#include <algorithm>
#include <cmath>

double GrayStages::ToModality(int value, bool isSigned) const {
    if (!modalityLut.IsEmpty())
        return isSigned ? modalityLut.LookupSigned(static_cast<std::int16_t>(value))
                        : modalityLut.Lookup(static_cast<std::uint16_t>(value));
    return rescaleSlope == 0 ? value : value * rescaleSlope + rescaleIntercept;
}

int GrayStages::CountDecimals() const {
    constexpr double most = 6;
    const auto isWhole = [](double value) { return value == std::trunc(value); };
    if (!modalityLut.IsEmpty() || rescaleSlope == 0 || (isWhole(rescaleSlope) && isWhole(rescaleIntercept)))
        return 0;
    return static_cast<int>(std::clamp(std::ceil(-std::log10(std::abs(rescaleSlope))), 1.0, most));
}
