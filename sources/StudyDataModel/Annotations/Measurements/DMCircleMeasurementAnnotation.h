#pragma once

#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMCircleAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"

// Base of what is measured with a circle, which the user reshapes by its handles. The label lies at its left.
class DMCircleMeasurementAnnotation : public DMMeasurementAnnotation {
public:
    bool IsValid() const { return circle.IsValid() && label.IsValid(); }
    double GetRadius() const { return circle.GetRadius(); } // in pixels
    const DMCircleAnnotation& GetCircle() const { return circle; }
    const DMTextAnnotation& GetLabel() const { return label; }

    void Move(int dx, int dy) override;
    void PlaceAdjustmentPoint(int index, POINT position) override;
    std::function<void()> KeepShape() override;
    void ApplyCalibration() override { label.SetText(FormatValue()); }

protected:
    DMCircleMeasurementAnnotation(AnnotationType type, const Circle& shape, bool selectable);
    virtual std::string FormatValue() const = 0;

private:
    void FollowCircle();

    DMCircleAnnotation circle;
    DMTextAnnotation label;
};
