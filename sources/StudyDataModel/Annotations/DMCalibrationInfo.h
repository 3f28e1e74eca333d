#pragma once

// The size of a pixel of an image: in millimetres, or in a length without a unit. An axis of 0 means not calibrated.
class DMCalibrationInfo {
public:
    DMCalibrationInfo() = default;
    DMCalibrationInfo(double x, double y, bool withoutUnit = false)
        : spacingX(x), spacingY(y), noLengthUnit(withoutUnit) {}

    bool IsCalibrated() const { return spacingX != 0 && spacingY != 0; }
    bool operator==(const DMCalibrationInfo&) const = default;

    double spacingX = 0;
    double spacingY = 0;
    bool noLengthUnit = false;
};
