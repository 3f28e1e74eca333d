#include "StudyDataModel/Annotations/Measurements/DMCircleMeasurementAnnotation.h"

DMCircleMeasurementAnnotation::DMCircleMeasurementAnnotation(AnnotationType type, const Circle& shape, bool selectable)
    : DMMeasurementAnnotation(type, selectable), circle(shape, selectable), label("", shape.centre, true) {
    AddChild(&circle);
    AddChild(&label);
    FollowCircle();
}

void DMCircleMeasurementAnnotation::FollowCircle() {
    SetAdjustmentPoints(circle.GetAdjustmentPoints());
    const POINT centre = circle.GetCentre();
    label.SetPosition({static_cast<LONG>(centre.x - circle.GetRadius()), centre.y});
}

void DMCircleMeasurementAnnotation::Move(int dx, int dy) {
    circle.Move(dx, dy);
    FollowCircle();
}

void DMCircleMeasurementAnnotation::PlaceAdjustmentPoint(int index, POINT position) {
    circle.PlaceAdjustmentPoint(index, position);
    FollowCircle();
    ApplyCalibration();
}

std::function<void()> DMCircleMeasurementAnnotation::KeepShape() {
    return [this, restore = circle.KeepShape()] {
        restore();
        FollowCircle();
        ApplyCalibration();
    };
}
