#pragma once

#include "StudyDataModel/Annotations/Shapes/DMLineAnnotation.h"

// A line through two points that runs on over the whole image.
class DMExtendedLineAnnotation : public DMLineAnnotation {
public:
    DMExtendedLineAnnotation(POINT first, POINT second, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    // A long way in this direction, as a displacement.
    static POINT FarAway(double radians);

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;

protected:
    void Reshape() override;
};
