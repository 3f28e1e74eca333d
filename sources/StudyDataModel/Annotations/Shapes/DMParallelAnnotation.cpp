#include "StudyDataModel/Annotations/Shapes/DMParallelAnnotation.h"

#include "StudyDataModel/Annotations/Shapes/DMExtendedLineAnnotation.h"

#include <cmath>

DMParallelAnnotation::DMParallelAnnotation(POINT first, POINT second, POINT third, bool selectable, AnnotationType type,
                                           double angleBetweenLines)
    : DMAnnotation(type, selectable), angleBetween(angleBetweenLines) {
    SetPoints(first, second, third);
}

std::unique_ptr<DMAnnotation> DMParallelAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto [first, second, third] = record.ReadPoints<3>();
    return std::make_unique<DMParallelAnnotation>(first, second, third, true);
}

void DMParallelAnnotation::SetPoints(POINT first, POINT second, POINT third) {
    SetAdjustmentPoints({first, second, third});
    DMParallelAnnotation::Reshape();
}

void DMParallelAnnotation::Reshape() {
    const POINT first = GetAdjustmentPoint(0);
    const POINT second = GetAdjustmentPoint(1);
    const POINT third = GetAdjustmentPoint(2);
    const double direction = std::atan2(second.y - first.y, second.x - first.x);

    const POINT along = DMExtendedLineAnnotation::FarAway(direction);
    firstLineStart = {second.x + along.x, second.y + along.y};
    firstLineEnd = {second.x - along.x, second.y - along.y};
    const POINT away = DMExtendedLineAnnotation::FarAway(direction + angleBetween);
    secondLineStart = {third.x + away.x, third.y + away.y};
    secondLineEnd = {third.x - away.x, third.y - away.y};
}

void DMParallelAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    AnnotationRecord::Append(records, 'K', GetAdjustmentPoints(), coordinates);
}

bool DMParallelAnnotation::HitTest(POINT point, int tolerance) const {
    return IsNearSegment(firstLineStart, firstLineEnd, point, tolerance) ||
           IsNearSegment(secondLineStart, secondLineEnd, point, tolerance) || IsOnAdjustmentPoint(point);
}
