#pragma once

#include "StudyDataModel/Annotations/Shapes/DMLineAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMParallelAnnotation.h"

// The long axis of a bone: it runs through the middles of two lines across the bone. A parallel to it runs through the
// end point, which lies between the lines until it is placed elsewhere.
class DMLongitudinalAxisAnnotation : public DMAnnotation {
public:
    // Points 0 and 1 are the ends of one line, points 2 and 3 of the other.
    DMLongitudinalAxisAnnotation(const std::array<POINT, 4>& points, bool selectable);
    DMLongitudinalAxisAnnotation(const std::array<POINT, 4>& points, POINT endPoint, bool selectable);
    static std::unique_ptr<DMAnnotation> ReadRecord(const AnnotationRecord& record);

    // Whether both lines, or the end point, have been moved to the bone. Until then the end point is in the middle of
    // the first line.
    bool IsFitted() const { return placed.endPoint || (placed.firstLine && placed.secondLine); }

    const DMLineAnnotation& GetFirstLine() const { return firstLine; }
    const DMLineAnnotation& GetSecondLine() const { return secondLine; }
    const DMParallelAnnotation& GetAxis() const { return axis; }

    void WriteRecord(std::string& records, const RecordCoordinates& coordinates) const override;
    bool HitTest(POINT point, int tolerance) const override;
    void PlaceAdjustmentPoint(int index, POINT position) override;
    std::function<void()> KeepShape() override;
    RECT GetBoundingRect() const override; // around both lines and the end point

protected:
    void Recalculate() override;
    void Reshape() override;

private:
    DMLineAnnotation firstLine;
    DMLineAnnotation secondLine;
    DMParallelAnnotation axis;
    struct Placed { // by the user
        bool firstLine = false;
        bool secondLine = false;
        bool endPoint = false;
    } placed;
};
