#pragma once

#include "StudyDataModel/Annotations/Shapes/DMParallelAnnotation.h"

// A line through two points and its perpendicular through a third one.
class DMPerpendicularAnnotation : public DMParallelAnnotation {
public:
    DMPerpendicularAnnotation(POINT first, POINT second, POINT third, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
};
