#include "StudyDataModel/Annotations/Shapes/DMExtendedLineAnnotation.h"

#include <cmath>

DMExtendedLineAnnotation::DMExtendedLineAnnotation(POINT first, POINT second, bool selectable)
    : DMLineAnnotation(first, second, selectable, AnnotationType::ExtendedLine) {
    DMExtendedLineAnnotation::Reshape();
}

std::unique_ptr<DMAnnotation> DMExtendedLineAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto [second, first] = record.ReadPoints<2>();
    return std::make_unique<DMExtendedLineAnnotation>(first, second, true);
}

POINT DMExtendedLineAnnotation::FarAway(double radians) {
    constexpr double distance = 10000; // pixels
    return {static_cast<LONG>(std::cos(radians) * distance), static_cast<LONG>(std::sin(radians) * distance)};
}

void DMExtendedLineAnnotation::Reshape() {
    const POINT first = GetAdjustmentPoint(0);
    const POINT second = GetAdjustmentPoint(1);
    const POINT far = FarAway(std::atan2(first.y - second.y, first.x - second.x));
    start = {first.x + far.x, first.y + far.y};
    end = {second.x - far.x, second.y - far.y};
}

void DMExtendedLineAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    AnnotationRecord::Append(records, 'X', GetAdjustmentPoints(), coordinates);
}
