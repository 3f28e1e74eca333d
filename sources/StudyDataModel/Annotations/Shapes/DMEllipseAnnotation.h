#pragma once

#include "StudyDataModel/Annotations/AnnotationRecord.h"
#include "StudyDataModel/Annotations/DMAnnotation.h"

// An ellipse with axes that the user can stretch and a handle that turns it.
class DMEllipseAnnotation : public DMAnnotation {
public:
    // The best fit through the points. Where they lie on a line there is none: the ellipse is not valid.
    DMEllipseAnnotation(const std::array<POINT, 6>& points, bool selectable);
    // The angle is that of the first axis, in radians.
    DMEllipseAnnotation(POINT centre, double semiAxisA, double semiAxisB, double angle, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    bool IsValid() const { return semiAxisA > 0 && semiAxisB > 0; }
    POINT GetCentre() const { return centre; }
    double GetSemiAxisA() const { return semiAxisA; } // along the ellipse's own x axis
    double GetSemiAxisB() const { return semiAxisB; }
    double GetAngle() const { return angle; }
    bool HasCentreMark() const { return centreMark; }
    void SetCentreMark(bool value) { centreMark = value; }
    POINT GetRotationHandle() const { return GetAdjustmentPoint(4); }

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    bool HitTest(POINT point, int tolerance) const override;
    void Move(int dx, int dy) override;
    void PlaceAdjustmentPoint(int index, POINT position) override;
    std::function<void()> KeepShape() override;
    bool IsOnRotationHandle(POINT point, int tolerance) const override;
    void RotateWithHandle(POINT position) override;
    RECT GetBoundingRect() const override;

private:
    bool IsInside(POINT point, int margin) const; // of the ellipse whose axes are longer by the margin
    POINT PointAt(double alongA, double alongB) const;
    void PlaceHandles(); // at the ends of the first and the second axis, and the one that turns

    POINT centre;
    double semiAxisA = 0;
    double semiAxisB = 0;
    double angle = 0;
    bool centreMark = true;
};
