#include "PixelPipeline/GrayStages.h"

double GrayStages::ToModality(int value, bool isSigned) const {
    if (!modalityLut.IsEmpty())
        return isSigned ? modalityLut.LookupSigned(static_cast<std::int16_t>(value))
                        : modalityLut.Lookup(static_cast<std::uint16_t>(value));
    return rescaleSlope == 0 ? value : value * rescaleSlope + rescaleIntercept;
}
