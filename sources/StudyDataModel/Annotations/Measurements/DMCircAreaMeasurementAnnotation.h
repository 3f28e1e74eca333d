#pragma once

#include "StudyDataModel/Annotations/Measurements/DMCircleMeasurementAnnotation.h"

// The area of a circle.
class DMCircAreaMeasurementAnnotation : public DMCircleMeasurementAnnotation {
public:
    DMCircAreaMeasurementAnnotation(const Circle& shape, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    double GetArea() const; // in the square of the calibration's unit

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;

protected:
    std::string FormatValue() const override { return FormatArea(GetArea()); }
};
