#include "StudyDataModel/Annotations/Measurements/DMCompositeMeasurementAnnotation.h"

#include <algorithm>

void DMCompositeMeasurementAnnotation::AddShape(DMAnnotation* shape) {
    shapes.push_back(shape);
    AddChild(shape);
}

void DMCompositeMeasurementAnnotation::FollowShapes() {
    MeasureShapes();
    std::vector<POINT> points;
    for (const DMAnnotation* shape : shapes)
        points.insert(points.end(), shape->GetAdjustmentPoints().begin(), shape->GetAdjustmentPoints().end());
    SetAdjustmentPoints(std::move(points));
}

DMAnnotation* DMCompositeMeasurementAnnotation::FindPart(POINT point, int tolerance, const TextPlaces& texts) const {
    const auto found = std::ranges::find_if(
        shapes, [&](DMAnnotation* shape) { return shape->HitTestAnnotation(point, tolerance, texts); });
    return found == shapes.end() ? nullptr : *found;
}

DMAnnotation* DMCompositeMeasurementAnnotation::HitTestAnnotation(POINT point, int tolerance, const TextPlaces& texts) {
    hitPart = FindPart(point, tolerance, texts);
    return hitPart ? this : nullptr;
}

void DMCompositeMeasurementAnnotation::Move(int dx, int dy) {
    if (!hitPart || !IsMovable())
        return;
    hitPart->Move(dx, dy);
    FollowShapes();
}

void DMCompositeMeasurementAnnotation::SetTextOffset(POINT offset) {
    DMMeasurementAnnotation::SetTextOffset(offset);
    if (hitPart && IsMovable())
        hitPart->SetTextOffset(offset);
}

void DMCompositeMeasurementAnnotation::ResetTextOffset() {
    DMMeasurementAnnotation::ResetTextOffset();
    for (DMAnnotation* shape : shapes)
        shape->ResetTextOffset();
}

void DMCompositeMeasurementAnnotation::PlaceAdjustmentPoint(int index, POINT position) {
    SetAdjustmentPoint(index, position);
    auto shape = shapes.begin();
    for (; index >= (*shape)->GetAdjustmentPointCount(); ++shape)
        index -= (*shape)->GetAdjustmentPointCount();
    (*shape)->PlaceAdjustmentPoint(index, position);
    FollowShapes();
}

std::function<void()> DMCompositeMeasurementAnnotation::KeepShape() {
    std::vector<std::function<void()>> restoreShapes;
    for (DMAnnotation* shape : shapes)
        restoreShapes.push_back(shape->KeepShape());
    return [this, restoreShapes] {
        for (const auto& restore : restoreShapes)
            restore();
        FollowShapes();
    };
}

bool DMCompositeMeasurementAnnotation::IsOnRotationHandle(POINT point, int tolerance) const {
    return std::ranges::any_of(shapes,
                               [&](const DMAnnotation* shape) { return shape->IsOnRotationHandle(point, tolerance); });
}

void DMCompositeMeasurementAnnotation::RotateWithHandle(POINT position) {
    if (hitPart)
        hitPart->RotateWithHandle(position);
    FollowShapes();
}

// While one part is dragged, only that one is displaced.
void DMCompositeMeasurementAnnotation::Recalculate() {
    for (DMAnnotation* part : GetChildren())
        CopyLooksTo(*part);
}
