#pragma once

#include "StudyDataModel/Annotations/DMAnnotation.h"
#include "StudyDataModel/Annotations/DMVector2d.h"
#include "StudyDataModel/Annotations/Shapes/Circle.h"

class DMCircleAnnotation : public DMAnnotation {
public:
    DMCircleAnnotation(const Circle& shape, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    const Circle& GetCircle() const { return circle; }
    bool IsValid() const { return circle.radius > 0; }
    POINT GetCentre() const { return circle.centre; }
    double GetRadius() const { return circle.radius; }
    bool HasCentreMark() const { return centreMark; }
    void SetCentreMark(bool value) { centreMark = value; }

    // Where the straight line through two points cuts the circle: first the point further along from a to b.
    std::optional<std::pair<DMVector2d, DMVector2d>> IntersectLine(const DMVector2d& a, const DMVector2d& b) const;

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    bool HitTest(POINT point, int tolerance) const override;
    void Move(int dx, int dy) override;
    void PlaceAdjustmentPoint(int index, POINT position) override;
    std::function<void()> KeepShape() override;
    RECT GetBoundingRect() const override;

private:
    void PlaceHandles(); // at the left, top, right and bottom of the circle

    Circle circle;
    bool centreMark = false;
};
