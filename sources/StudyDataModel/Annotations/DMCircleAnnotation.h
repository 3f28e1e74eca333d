#pragma once

#include "StudyDataModel/Annotations/AnnotationRecord.h"
#include "StudyDataModel/Annotations/DMAnnotation.h"
#include "StudyDataModel/Annotations/DMVector2d.h"

class DMCircleAnnotation : public DMAnnotation {
public:
    // The circle through three points. Where they lie on a line there is none: the circle is not valid.
    DMCircleAnnotation(POINT first, POINT second, POINT third, bool selectable);
    DMCircleAnnotation(POINT centre, double radius, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record, const DMTransformation&);

    bool IsValid() const { return radius > 0; }
    POINT GetCentre() const { return centre; }
    double GetRadius() const { return radius; }
    bool HasCentreMark() const { return centreMark; }
    void SetCentreMark(bool value) { centreMark = value; }

    // Where the straight line through two points cuts the circle: first the point further along from a to b.
    std::optional<std::pair<DMVector2d, DMVector2d>> IntersectLine(const DMVector2d& a, const DMVector2d& b) const;

    void WriteRecord(std::string& records, const DMTransformation& transformation) const override;
    void AppendRecord(std::string& records, char letter, POINT storedCentre) const;
    bool HitTest(POINT point, int tolerance) const override;
    void Move(int dx, int dy) override;
    void PlaceAdjustmentPoint(int index, POINT position) override;
    RECT GetBoundingRect() const override;

private:
    void PlaceHandles(); // at the left, top, right and bottom of the circle

    POINT centre;
    double radius = 0;
    bool centreMark = false;
};
