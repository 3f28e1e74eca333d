#pragma once

#include "StudyDataModel/Annotations/AnnotationRecord.h"
#include "StudyDataModel/Annotations/DMAnnotation.h"

class DMLineAnnotation : public DMAnnotation {
public:
    DMLineAnnotation(POINT start, POINT end, bool selectable, AnnotationType type = AnnotationType::Line);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    void SetPoints(POINT first, POINT second);
    // The ends of what is drawn.
    POINT GetStart() const { return start; }
    POINT GetEnd() const { return end; }
    double GetLength() const { return Distance(start, end); }

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    bool HitTest(POINT point, int tolerance) const override;
    RECT GetBoundingRect() const override;

protected:
    void Reshape() override;

    POINT start;
    POINT end;
};
