#include "StudyDataModel/Annotations/Measurements/DMCurveMeasurementAnnotation.h"

#include <cmath>

DMCurveMeasurementAnnotation::DMCurveMeasurementAnnotation(AnnotationType type, const Circle& shape, bool selectable)
    : DMCircleMeasurementAnnotation(type, shape, selectable) {
    ApplyCalibration();
}

std::unique_ptr<DMAnnotation> DMCurveMeasurementAnnotation::ReadRecord(const AnnotationRecord& record) {
    return std::make_unique<DMCurveMeasurementAnnotation>(Circle::Read(record), true);
}

void DMCurveMeasurementAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    GetCircle().GetCircle().AppendRecord(records, 'D', coordinates);
}

std::string DMCurveMeasurementAnnotation::FormatValue() const {
    // On pixels that are not square the circle covers an ellipse. It has the area of a circle of this diameter.
    const DMVector2d pixel = GetCalibration().GetPixelSize();
    return "d = " + FormatLength(2 * GetRadius() * std::sqrt(pixel.x * pixel.y));
}
