#pragma once

#include "StudyDataModel/Annotations/DMVector2d.h"

// The size of a pixel of an image: in millimetres, or in a length without a unit. An axis of 0 means not calibrated.
class DMCalibrationInfo {
public:
    DMCalibrationInfo() = default;
    DMCalibrationInfo(double x, double y, bool withoutUnit = false)
        : spacingX(x), spacingY(y), noLengthUnit(withoutUnit) {}

    bool IsCalibrated() const { return spacingX > 0 && spacingY > 0; }
    bool TellsTrueSizes() const { return IsCalibrated() && !noLengthUnit && !atDetector; }
    // What is measured on an image without calibration is measured in pixels.
    DMVector2d GetPixelSize() const { return IsCalibrated() ? DMVector2d(spacingX, spacingY) : DMVector2d(1, 1); }
    DMVector2d Measure(POINT from, POINT to) const;
    bool operator==(const DMCalibrationInfo&) const = default;

    double spacingX = 0;
    double spacingY = 0;
    bool noLengthUnit = false;
    bool atDetector = false; // of a radiograph, where the patient appears larger than he is
    bool isMixed = false;    // parts of the image differ in scale: their pixels do not compare
};
