#pragma once

#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMArrowHeadAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"

// The distance between two points, as a line with an arrow head at each end.
class DMLengthMeasurementAnnotation : public DMMeasurementAnnotation {
public:
    DMLengthMeasurementAnnotation(POINT first, POINT second, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    void SetPoints(POINT first, POINT second);
    bool IsValid() const;
    double GetLength() const;            // in the unit of the calibration
    void SetLabelText(std::string text); // from now on, in place of the length

    const DMLineAnnotation& GetLine() const { return line; }
    const DMTextAnnotation& GetLabel() const { return label; }
    const DMArrowHeadAnnotation& GetFirstArrowHead() const { return firstHead; }
    const DMArrowHeadAnnotation& GetSecondArrowHead() const { return secondHead; }

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    void ApplyCalibration() override;

protected:
    void Recalculate() override;
    void Reshape() override;

private:
    DMLineAnnotation line;
    DMTextAnnotation label;
    DMArrowHeadAnnotation firstHead; // at the second point
    DMArrowHeadAnnotation secondHead;
    std::optional<std::string> customLabel;
};
