#include "StudyDataModel/Annotations/Measurements/DMCircAreaMeasurementAnnotation.h"

#include <numbers>

DMCircAreaMeasurementAnnotation::DMCircAreaMeasurementAnnotation(const Circle& shape, bool selectable)
    : DMCircleMeasurementAnnotation(AnnotationType::CircAreaMeasurement, shape, selectable) {
    ApplyCalibration();
}

std::unique_ptr<DMAnnotation> DMCircAreaMeasurementAnnotation::ReadRecord(const AnnotationRecord& record) {
    return std::make_unique<DMCircAreaMeasurementAnnotation>(Circle::Read(record), true);
}

void DMCircAreaMeasurementAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    GetCircle().GetCircle().AppendRecord(records, 'I', coordinates);
}

double DMCircAreaMeasurementAnnotation::GetArea() const {
    const DMVector2d pixel = GetCalibration().GetPixelSize();
    return std::numbers::pi * GetRadius() * GetRadius() * pixel.x * pixel.y;
}
