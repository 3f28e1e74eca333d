#pragma once

#include "StudyDataModel/Annotations/Measurements/DMCircleMeasurementAnnotation.h"

// The diameter of the circle that follows a curve.
class DMCurveMeasurementAnnotation : public DMCircleMeasurementAnnotation {
public:
    DMCurveMeasurementAnnotation(const Circle& shape, bool selectable)
        : DMCurveMeasurementAnnotation(AnnotationType::CurveMeasurement, shape, selectable) {}
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;

protected:
    DMCurveMeasurementAnnotation(AnnotationType type, const Circle& shape, bool selectable);
    std::string FormatValue() const override;
};
