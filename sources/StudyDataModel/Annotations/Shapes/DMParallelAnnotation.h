#pragma once

#include "StudyDataModel/Annotations/AnnotationRecord.h"
#include "StudyDataModel/Annotations/DMAnnotation.h"

// A line through two points and its parallel through a third one. Both run on over the whole image.
class DMParallelAnnotation : public DMAnnotation {
public:
    DMParallelAnnotation(POINT first, POINT second, POINT third, bool selectable)
        : DMParallelAnnotation(first, second, third, selectable, AnnotationType::Parallel, 0) {}
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    void SetPoints(POINT first, POINT second, POINT third);
    bool IsValid() const { return GetAdjustmentPoint(0) != GetAdjustmentPoint(1); }

    POINT GetFirstLineStart() const { return firstLineStart; }
    POINT GetFirstLineEnd() const { return firstLineEnd; }
    POINT GetSecondLineStart() const { return secondLineStart; }
    POINT GetSecondLineEnd() const { return secondLineEnd; }

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    bool HitTest(POINT point, int tolerance) const override;
    RECT GetBoundingRect() const override { return {}; } // the lines have no end

protected:
    DMParallelAnnotation(POINT first, POINT second, POINT third, bool selectable, AnnotationType type,
                         double angleBetweenLines);
    void Reshape() override;

private:
    double angleBetween;
    POINT firstLineStart, firstLineEnd;
    POINT secondLineStart, secondLineEnd;
};
