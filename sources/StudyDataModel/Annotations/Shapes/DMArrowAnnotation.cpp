#include "StudyDataModel/Annotations/Shapes/DMArrowAnnotation.h"

DMArrowAnnotation::DMArrowAnnotation(POINT tail, POINT tip, bool selectable)
    : DMLineAnnotation(tail, tip, selectable, AnnotationType::Arrow), head(tail, tip, 0.2, selectable) {}

std::unique_ptr<DMAnnotation> DMArrowAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto [tip, tail] = record.ReadPoints<2>();
    return std::make_unique<DMArrowAnnotation>(tail, tip, true);
}

void DMArrowAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    AnnotationRecord::Append(records, 'A', std::array{end, start}, coordinates);
}

bool DMArrowAnnotation::HitTest(POINT point, int tolerance) const {
    return DMLineAnnotation::HitTest(point, tolerance) || head.HitTest(point, tolerance);
}

void DMArrowAnnotation::Reshape() {
    DMLineAnnotation::Reshape();
    head.SetPoints(start, end);
}
