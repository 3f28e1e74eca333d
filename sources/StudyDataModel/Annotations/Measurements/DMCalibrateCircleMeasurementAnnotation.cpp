#include "StudyDataModel/Annotations/Measurements/DMCalibrateCircleMeasurementAnnotation.h"

DMCalibrateCircleMeasurementAnnotation::DMCalibrateCircleMeasurementAnnotation(const Circle& shape, bool selectable)
    : DMCurveMeasurementAnnotation(AnnotationType::CalibrateCircleMeasurement, shape, selectable) {
    SetAdjustable(false);
}

std::unique_ptr<DMAnnotation> DMCalibrateCircleMeasurementAnnotation::ReadRecord(const AnnotationRecord& record) {
    return std::make_unique<DMCalibrateCircleMeasurementAnnotation>(Circle::Read(record), true);
}

void DMCalibrateCircleMeasurementAnnotation::WriteRecord(std::string& records,
                                                         const RecordCoordinates& coordinates) const {
    GetCircle().GetCircle().AppendRecord(records, 'F', coordinates);
}
