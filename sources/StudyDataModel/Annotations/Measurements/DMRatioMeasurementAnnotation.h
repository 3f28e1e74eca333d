#pragma once

#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMLineAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"

// How long a line is compared with another. The longer one comes first, until the user reshapes them.
class DMRatioMeasurementAnnotation : public DMMeasurementAnnotation {
public:
    // Points 0 and 1 are the ends of one line, points 2 and 3 of the other.
    DMRatioMeasurementAnnotation(const std::array<POINT, 4>& points, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    bool IsValid() const { return secondLine.GetLength() > 0; }
    const DMLineAnnotation& GetFirstLine() const { return firstLine; }
    const DMLineAnnotation& GetSecondLine() const { return secondLine; }
    const DMTextAnnotation& GetLabel() const { return label; }

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    void ApplyCalibration() override;

protected:
    void Reshape() override;

private:
    void SetPoints(const std::array<POINT, 4>& points);

    DMLineAnnotation firstLine;
    DMLineAnnotation secondLine;
    DMTextAnnotation label;
};
