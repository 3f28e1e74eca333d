#include "StudyDataModel/Annotations/DMCircAreaMeasurementAnnotation.h"

#include <numbers>

DMCircAreaMeasurementAnnotation::DMCircAreaMeasurementAnnotation(const Circle& shape, bool selectable)
    : DMCircleMeasurementAnnotation(AnnotationType::CircAreaMeasurement, shape, selectable) {
    ApplyCalibration();
}

std::unique_ptr<DMAnnotation> DMCircAreaMeasurementAnnotation::ReadRecord(const AnnotationRecord& record,
                                                                          const DMTransformation&) {
    return std::make_unique<DMCircAreaMeasurementAnnotation>(Circle::Read(record), true);
}

void DMCircAreaMeasurementAnnotation::WriteRecord(std::string& records, const DMTransformation&) const {
    GetCircle().GetCircle().AppendRecord(records, 'I');
}

double DMCircAreaMeasurementAnnotation::GetArea() const {
    const DMVector2d pixel = GetCalibration().GetPixelSize();
    return std::numbers::pi * GetRadius() * GetRadius() * pixel.x * pixel.y;
}
