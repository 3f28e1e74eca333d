#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"

#include "LumedraInfrastructure/Values/Numbers.h"

#include <algorithm>

void DMMeasurementAnnotation::SetCalibration(const DMCalibrationInfo& value) {
    calibration = value;
    ApplyCalibration();
}

std::string DMMeasurementAnnotation::GetUnitText() const {
    if (!calibration.IsCalibrated())
        return "pix";
    return calibration.noLengthUnit ? "" : "mm";
}

std::string DMMeasurementAnnotation::FormatLength(double length) const {
    const std::string unit = GetUnitText();
    return FormatNumber(length, 1) + (unit.empty() ? "" : " " + unit);
}

std::string DMMeasurementAnnotation::FormatArea(double area) const {
    const std::string unit = GetUnitText();
    return unit.empty() ? "Area: " + FormatNumber(area, 1) : FormatNumber(area, 1) + " " + unit + "2";
}

bool DMMeasurementAnnotation::HitTest(POINT point, int tolerance) const {
    return std::ranges::any_of(parts, [&](const DMAnnotation* part) { return part->HitTest(point, tolerance); });
}

bool DMMeasurementAnnotation::HitTestTexts(POINT point, int tolerance, const TextPlaces& texts) const {
    return std::ranges::any_of(parts,
                               [&](const DMAnnotation* part) { return part->HitTestTexts(point, tolerance, texts); });
}

RECT DMMeasurementAnnotation::GetBoundingRect() const {
    RECT rect;
    for (const DMAnnotation* part : parts)
        rect = Unite(rect, part->GetBoundingRect());
    return rect;
}

void DMMeasurementAnnotation::Recalculate() {
    for (DMAnnotation* part : parts)
        CopyAttributesTo(*part);
}

void DMMeasurementAnnotation::RemoveChild(const DMAnnotation* part) {
    std::erase(parts, part);
}
