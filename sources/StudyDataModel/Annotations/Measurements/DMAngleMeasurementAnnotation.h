#pragma once

#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMLineAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"

// The angle between two lines: at their common vertex or, when they lie apart as for Cobb's angle, at most 90 degrees.
class DMAngleMeasurementAnnotation : public DMMeasurementAnnotation {
public:
    // Points 0 and 1 are the ends of one line, points 2 and 3 of the other. A common vertex is given twice, as 1 and 2.
    DMAngleMeasurementAnnotation(const std::array<POINT, 4>& points, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    bool IsValid() const { return firstLine.GetLength() > 0 && secondLine.GetLength() > 0; }
    double GetAngle() const; // in degrees
    const DMLineAnnotation& GetFirstLine() const { return firstLine; }
    const DMLineAnnotation& GetSecondLine() const { return secondLine; }
    const DMTextAnnotation& GetLabel() const { return label; }
    // A part of the way from the middle of the upper line to that of the other, with the label at its own middle. So it
    // stays between them: the curves of a spine may have an end plate in common, and one may lie inside another. None
    // when there is a vertex.
    const DMLineAnnotation* GetSpan() const { return separateLines ? &span : nullptr; }
    bool IsAround(const DMAngleMeasurementAnnotation& other) const; // whose lines lie between its own

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    void PlaceAdjustmentPoint(int index, POINT position) override;
    void ApplyCalibration() override;

protected:
    void Recalculate() override;
    void Reshape() override;

private:
    bool separateLines;
    DMLineAnnotation firstLine;
    DMLineAnnotation secondLine;
    DMLineAnnotation span; // no part, as nobody sees or hits it
    DMTextAnnotation label;
};
