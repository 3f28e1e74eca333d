#pragma once

#include "StudyDataModel/Annotations/Measurements/DMCurveMeasurementAnnotation.h"

// A circle round an object of known diameter, from which the user has the image calibrated. It cannot be reshaped.
class DMCalibrateCircleMeasurementAnnotation : public DMCurveMeasurementAnnotation {
public:
    DMCalibrateCircleMeasurementAnnotation(const Circle& shape, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
};
