#include "StudyDataModel/Annotations/DMMeasurementAnnotation.h"

#include <algorithm>

std::string DMMeasurementAnnotation::GetUnitText() const {
    if (!calibration.IsCalibrated())
        return "pix";
    return calibration.noLengthUnit ? "" : "mm";
}

COLORREF DMMeasurementAnnotation::SetColor(COLORREF value) {
    for (DMAnnotation* part : parts)
        part->SetColor(value);
    return DMAnnotation::SetColor(value);
}

void DMMeasurementAnnotation::SetSelectedColor(COLORREF value) {
    DMAnnotation::SetSelectedColor(value);
    for (DMAnnotation* part : parts)
        part->SetSelectedColor(value);
}

void DMMeasurementAnnotation::SetSelected(bool value) {
    DMAnnotation::SetSelected(value);
    for (DMAnnotation* part : parts)
        part->SetSelected(value);
}

void DMMeasurementAnnotation::SetLineThickness(double value) {
    for (DMAnnotation* part : parts)
        part->SetLineThickness(value);
    DMAnnotation::SetLineThickness(value);
}

void DMMeasurementAnnotation::SetTextOffset(POINT offset) {
    DMAnnotation::SetTextOffset(offset);
    for (DMAnnotation* part : parts)
        part->SetTextOffset(offset);
}

void DMMeasurementAnnotation::ResetTextOffset() {
    DMAnnotation::ResetTextOffset();
    for (DMAnnotation* part : parts)
        part->ResetTextOffset();
}

void DMMeasurementAnnotation::RemoveChild(const DMAnnotation* part) {
    const auto found = std::ranges::find(parts, part);
    if (found != parts.end())
        parts.erase(found);
}
