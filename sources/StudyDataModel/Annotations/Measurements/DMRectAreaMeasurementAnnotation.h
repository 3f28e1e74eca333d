#pragma once

#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMRectangleAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"

// The area of a rectangle. The label lies at the middle of its left side.
class DMRectAreaMeasurementAnnotation : public DMMeasurementAnnotation {
public:
    DMRectAreaMeasurementAnnotation(const RECT& rect, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    bool IsValid() const { return rectangle.IsValid() && label.IsValid(); }
    double GetArea() const; // in the square of the calibration's unit
    const DMRectangleAnnotation& GetRectangle() const { return rectangle; }
    const DMTextAnnotation& GetLabel() const { return label; }

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    void Move(int dx, int dy) override;
    void PlaceAdjustmentPoint(int index, POINT position) override;
    std::function<void()> KeepShape() override;
    void ApplyCalibration() override { label.SetText(FormatArea(GetArea())); }

private:
    void FollowRectangle();

    DMRectangleAnnotation rectangle;
    DMTextAnnotation label;
};
