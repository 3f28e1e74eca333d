#pragma once

#include "StudyDataModel/Annotations/Shapes/DMPerpendicularAnnotation.h"

// A reference line through two points, with its perpendicular through the middle between them.
class DMMediaReferenceLineAnnotation : public DMAnnotation {
public:
    DMMediaReferenceLineAnnotation(POINT first, POINT second, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    const DMPerpendicularAnnotation& GetLines() const { return lines; }

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    bool HitTest(POINT point, int tolerance) const override { return lines.HitTest(point, tolerance); }
    RECT GetBoundingRect() const override { return lines.GetBoundingRect(); }

protected:
    void Recalculate() override { CopyAttributesTo(lines); }
    void Reshape() override;

private:
    DMPerpendicularAnnotation lines;
};
