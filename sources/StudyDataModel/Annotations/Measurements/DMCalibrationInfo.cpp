#include "StudyDataModel/Annotations/Measurements/DMCalibrationInfo.h"

DMVector2d DMCalibrationInfo::Measure(POINT from, POINT to) const {
    const DMVector2d pixel = GetPixelSize();
    return {pixel.x * (to.x - from.x), pixel.y * (to.y - from.y)};
}
