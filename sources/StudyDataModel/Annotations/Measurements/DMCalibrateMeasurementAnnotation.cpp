#include "StudyDataModel/Annotations/Measurements/DMCalibrateMeasurementAnnotation.h"

DMCalibrateMeasurementAnnotation::DMCalibrateMeasurementAnnotation(POINT first, POINT second, bool selectable)
    : DMMeasurementAnnotation(AnnotationType::CalibrateMeasurement, selectable), length(first, second, selectable) {
    AddChild(&length);
    SetAdjustable(false);
}

std::unique_ptr<DMAnnotation> DMCalibrateMeasurementAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto [second, first] = record.ReadPoints<2>();
    return std::make_unique<DMCalibrateMeasurementAnnotation>(first, second, true);
}

void DMCalibrateMeasurementAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    AnnotationRecord::Append(records, 'B', length.GetAdjustmentPoints(), coordinates);
}
