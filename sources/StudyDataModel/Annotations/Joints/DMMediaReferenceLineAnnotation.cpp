#include "StudyDataModel/Annotations/Joints/DMMediaReferenceLineAnnotation.h"

DMMediaReferenceLineAnnotation::DMMediaReferenceLineAnnotation(POINT first, POINT second, bool selectable)
    : DMAnnotation(AnnotationType::MediaReferenceLine, selectable),
      lines(first, second, Midpoint(first, second), selectable) {
    SetAdjustmentPoints({first, second});
}

// Older records hold, in place of the two points, the ends of the drawn line. Its perpendicular then goes through the
// middle of these.
std::unique_ptr<DMAnnotation> DMMediaReferenceLineAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto [second, first] = record.ReadPoints<2>();
    return std::make_unique<DMMediaReferenceLineAnnotation>(first, second, true);
}

void DMMediaReferenceLineAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    AnnotationRecord::Append(records, 'M', std::array{GetAdjustmentPoint(1), GetAdjustmentPoint(0)}, coordinates);
}

void DMMediaReferenceLineAnnotation::Reshape() {
    const POINT first = GetAdjustmentPoint(0);
    const POINT second = GetAdjustmentPoint(1);
    lines.SetPoints(first, second, Midpoint(first, second));
}
