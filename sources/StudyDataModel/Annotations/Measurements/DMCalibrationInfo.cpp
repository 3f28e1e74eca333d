#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"

DMVector2d DMCalibrationInfo::Measure(POINT from, POINT to) const {
    const DMVector2d size = GetPixelSize(), pixels = DMVector2d(to) - DMVector2d(from);
    return {size.x * pixels.x, size.y * pixels.y};
}
