#include "StudyDataModel/Annotations/Shapes/DMPerpendicularAnnotation.h"

#include <numbers>

DMPerpendicularAnnotation::DMPerpendicularAnnotation(POINT first, POINT second, POINT third, bool selectable)
    : DMParallelAnnotation(first, second, third, selectable, AnnotationType::Perpendicular, std::numbers::pi / 2) {}

std::unique_ptr<DMAnnotation> DMPerpendicularAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto [first, second, third] = record.ReadPoints<3>();
    return std::make_unique<DMPerpendicularAnnotation>(first, second, third, true);
}

void DMPerpendicularAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    AnnotationRecord::Append(records, 'U', GetAdjustmentPoints(), coordinates);
}
