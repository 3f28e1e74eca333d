#pragma once

#include "StudyDataModel/Annotations/Shapes/DMLineAnnotation.h"
#include "StudyDataModel/Images/DMFrame.h"

#include <array>

// The outline of a slice on a localizer: four sides, of which this line is the first. Most slices are seen edge-on and
// look like one line. The line in which the slice cuts the localizer stands for it: it is the one to hit, and lies on
// top.
class DMScoutLineAnnotation : public DMLineAnnotation {
public:
    using Sides = std::array<const DMLineAnnotation*, 4>;

    DMScoutLineAnnotation(const std::array<POINT, 4>& corners, const std::array<POINT, 2>& cut, const DMFrame& slice,
                          bool selectable);

    const DMFrame& GetSlice() const { return slice; }
    Sides GetSides() const { return {this, &side14, &side23, &side43}; }
    const DMLineAnnotation& GetCut() const { return cut; }

    void StyleAsNormal();
    void StyleAsEnd(); // the first or last slice
    void StyleAsCurrent();

    bool HitTest(POINT point, int tolerance) const override;
    RECT GetBoundingRect() const override;

private:
    struct Style {
        bool selectable;
        double lineThickness;
        COLORREF color;
    };
    std::array<DMLineAnnotation*, 5> GetLines() { return {this, &side14, &side23, &side43, &cut}; }
    void ApplyStyle(const Style& style, const Style& styleOfCut);
    void CollapseToLine(const std::array<POINT, 4>& corners);

    const DMFrame slice;
    DMLineAnnotation side14, side23, side43; // between the corners with these numbers
    DMLineAnnotation cut;
};
