#pragma once

#include "StudyDataModel/Annotations/Measurements/DMLengthMeasurementAnnotation.h"

// A line over an object of known length, from which the user has the image calibrated. It cannot be reshaped.
class DMCalibrateMeasurementAnnotation : public DMMeasurementAnnotation {
public:
    DMCalibrateMeasurementAnnotation(POINT first, POINT second, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    bool IsValid() const { return length.IsValid(); }
    double GetLength() const { return length.GetLength(); }
    const DMLengthMeasurementAnnotation& GetMeasurement() const { return length; }
    const DMLineAnnotation& GetLine() const { return length.GetLine(); }
    const DMTextAnnotation& GetLabel() const { return length.GetLabel(); }

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    void Move(int dx, int dy) override { length.Move(dx, dy); }
    void ApplyCalibration() override { length.SetCalibration(GetCalibration()); }

private:
    DMLengthMeasurementAnnotation length;
};
