#include "StudyDataModel/Annotations/Measurements/DMRectAreaMeasurementAnnotation.h"

#include <cmath>

DMRectAreaMeasurementAnnotation::DMRectAreaMeasurementAnnotation(const RECT& rect, bool selectable)
    : DMMeasurementAnnotation(AnnotationType::RectAreaMeasurement, selectable),
      rectangle(rect, selectable),
      label("", {rect.left, rect.top}, true) {
    AddChild(&rectangle);
    AddChild(&label);
    FollowRectangle();
}

std::unique_ptr<DMAnnotation> DMRectAreaMeasurementAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto [corner, opposite] = record.ReadPoints<2>();
    return std::make_unique<DMRectAreaMeasurementAnnotation>(RECT{corner.x, corner.y, opposite.x, opposite.y}, true);
}

void DMRectAreaMeasurementAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    const RECT rect = rectangle.GetBoundingRect();
    AnnotationRecord::Append(records, 'S', std::array{POINT{rect.left, rect.top}, POINT{rect.right, rect.bottom}},
                             coordinates);
}

void DMRectAreaMeasurementAnnotation::FollowRectangle() {
    SetAdjustmentPoints(rectangle.GetAdjustmentPoints());
    const RECT rect = Normalize(rectangle.GetBoundingRect());
    label.SetPosition({rect.left, (rect.top + rect.bottom) / 2});
    DMRectAreaMeasurementAnnotation::ApplyCalibration();
}

void DMRectAreaMeasurementAnnotation::Move(int dx, int dy) {
    rectangle.Move(dx, dy);
    FollowRectangle();
}

void DMRectAreaMeasurementAnnotation::PlaceAdjustmentPoint(int index, POINT position) {
    rectangle.PlaceAdjustmentPoint(index, position);
    FollowRectangle();
}

std::function<void()> DMRectAreaMeasurementAnnotation::KeepShape() {
    return [this, restore = rectangle.KeepShape()] {
        restore();
        FollowRectangle();
    };
}

double DMRectAreaMeasurementAnnotation::GetArea() const {
    const RECT rect = rectangle.GetBoundingRect();
    const DMVector2d size = GetCalibration().Measure({rect.left, rect.top}, {rect.right, rect.bottom});
    return std::abs(size.x * size.y);
}
