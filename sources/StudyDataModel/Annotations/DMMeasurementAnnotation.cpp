#include "StudyDataModel/Annotations/DMMeasurementAnnotation.h"

std::string DMMeasurementAnnotation::GetUnitText() const {
    if (!calibration.IsCalibrated())
        return "pix";
    return calibration.noLengthUnit ? "" : "mm";
}

void DMMeasurementAnnotation::Recalculate() {
    for (DMAnnotation* part : parts)
        CopyAttributesTo(*part);
}

void DMMeasurementAnnotation::RemoveChild(const DMAnnotation* part) {
    std::erase(parts, part);
}
