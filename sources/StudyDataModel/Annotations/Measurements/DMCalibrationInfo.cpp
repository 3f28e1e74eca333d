#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"

DMVector2d DMCalibrationInfo::Measure(POINT from, POINT to) const {
    const DMVector2d size = GetPixelSize(), pixels = MeasureInPixels(from, to);
    return {size.x * pixels.x, size.y * pixels.y};
}

DMVector2d DMCalibrationInfo::MeasureInPixels(POINT from, POINT to) const {
    const DMVector2d pixels = DMVector2d(to) - DMVector2d(from);
    return {ofDepths ? 0 : pixels.x, pixels.y};
}
