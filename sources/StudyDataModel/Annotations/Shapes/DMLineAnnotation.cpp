#include "StudyDataModel/Annotations/Shapes/DMLineAnnotation.h"

DMLineAnnotation::DMLineAnnotation(POINT first, POINT second, bool selectable, AnnotationType type)
    : DMAnnotation(type, selectable), start(first), end(second) {
    SetAdjustmentPoints({first, second});
}

std::unique_ptr<DMAnnotation> DMLineAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto [first, second] = record.ReadPoints<2>();
    return std::make_unique<DMLineAnnotation>(first, second, true);
}

void DMLineAnnotation::SetPoints(POINT first, POINT second) {
    SetAdjustmentPoints({first, second});
    Reshape();
}

void DMLineAnnotation::Reshape() {
    start = GetAdjustmentPoint(0);
    end = GetAdjustmentPoint(1);
}

void DMLineAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    AnnotationRecord::Append(records, 'L', std::array{start, end}, coordinates);
}

bool DMLineAnnotation::HitTest(POINT point, int tolerance) const {
    return IsNearSegment(start, end, point, tolerance) || IsOnAdjustmentPoint(point);
}

RECT DMLineAnnotation::GetBoundingRect() const {
    return Inflate(Normalize({start.x, start.y, end.x, end.y}), static_cast<int>(GetLineThickness()));
}
