#include "StudyDataModel/Annotations/Shapes/DMRectangleAnnotation.h"

#include <cstdlib>

DMRectangleAnnotation::DMRectangleAnnotation(const RECT& rectangle, bool selectable)
    : DMAnnotation(AnnotationType::Rectangle, selectable) {
    SetRect(rectangle);
}

std::unique_ptr<DMAnnotation> DMRectangleAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto [corner, opposite] = record.ReadPoints<2>();
    return std::make_unique<DMRectangleAnnotation>(corner, opposite, true);
}

void DMRectangleAnnotation::SetRect(const RECT& rectangle) {
    rect = rectangle;
    SetAdjustmentPoints(
        {{rect.left, rect.top}, {rect.right, rect.top}, {rect.right, rect.bottom}, {rect.left, rect.bottom}});
}

void DMRectangleAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    AnnotationRecord::Append(records, 'R', std::array{POINT{rect.left, rect.top}, POINT{rect.right, rect.bottom}},
                             coordinates);
}

bool DMRectangleAnnotation::HitTest(POINT point, int tolerance) const {
    const int band = std::max(std::abs(tolerance), 1);
    const RECT shown = Normalize(rect);
    const bool isOnEdge = Inflate(shown, band).Contains(point) && !Inflate(shown, -band).Contains(point);
    return isOnEdge || IsOnAdjustmentPoint(point);
}

void DMRectangleAnnotation::Move(int dx, int dy) {
    SetRect({rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy});
}

void DMRectangleAnnotation::PlaceAdjustmentPoint(int index, POINT position) {
    SetAdjustmentPoint(index, position);
    const bool isLeft = index == 0 || index == 3;
    const bool isTop = index < 2;
    (isLeft ? rect.left : rect.right) = position.x;
    (isTop ? rect.top : rect.bottom) = position.y;
    SetRect(rect);
}

std::function<void()> DMRectangleAnnotation::KeepShape() {
    return [this, shape = rect] { SetRect(shape); };
}
