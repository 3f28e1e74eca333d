#pragma once

#include "StudyDataModel/Annotations/AnnotationRecord.h"
#include "StudyDataModel/Annotations/DMAnnotation.h"

// A rectangle between two opposite corners. Its sides may change places when the user drags a corner across the others.
class DMRectangleAnnotation : public DMAnnotation {
public:
    DMRectangleAnnotation(const RECT& rectangle, bool selectable);
    DMRectangleAnnotation(POINT corner, POINT opposite, bool selectable)
        : DMRectangleAnnotation(RECT{corner.x, corner.y, opposite.x, opposite.y}, selectable) {}
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    bool IsValid() const { return !rect.IsEmpty() && rect.left >= 0 && rect.top >= 0; }

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    bool HitTest(POINT point, int tolerance) const override;
    void Move(int dx, int dy) override;
    void PlaceAdjustmentPoint(int index, POINT position) override;
    std::function<void()> KeepShape() override;
    RECT GetBoundingRect() const override { return rect; } // as its corners were given

private:
    void SetRect(const RECT& rectangle);

    RECT rect;
};
