#include "StudyDataModel/Annotations/DMScoutLineAnnotation.h"

#include "LumedraInfrastructure/Errors/Log.h"

#include <algorithm>

namespace {

constexpr COLORREF lightBlue = RGB(0x80, 0x80, 0xFF), green = RGB(0, 0xFF, 0), white = RGB(0xFF, 0xFF, 0xFF);

} // namespace

DMScoutLineAnnotation::DMScoutLineAnnotation(const std::array<POINT, 4>& corners, const std::array<POINT, 2>& cut,
                                             const DMFrame& slice, bool selectable)
    : DMLineAnnotation(corners[0], corners[1], selectable, AnnotationType::ScoutLine),
      slice(slice),
      side14(corners[0], corners[3], true),
      side23(corners[1], corners[2], true),
      side43(corners[3], corners[2], true),
      cut(cut[0], cut[1], true) {
    for (DMLineAnnotation* line : GetLines())
        line->SetAdjustable(false);
    CollapseToLine(corners);
}

// Corners that lie on each other, but for rounding, make a line of the outline. This side then runs along it.
void DMScoutLineAnnotation::CollapseToLine(const std::array<POINT, 4>& corners) {
    const auto areNear = [&](int one, int other) { return IsNearPoint(corners[one - 1], corners[other - 1], 1); };
    bool isRegular = !areNear(2, 3);
    if (areNear(1, 4)) {
        isRegular = areNear(2, 3);
    } else if (areNear(1, 2)) {
        isRegular = areNear(4, 3);
        if (isRegular)
            SetPoints(corners[0], corners[3]);
    }
    if (!isRegular || GetStart() == GetEnd())
        LogTrace(LogLevel::Warn, "The projection of one of the slices upon this scout image, does not result in a line "
                                 "or a square.\n");
}

void DMScoutLineAnnotation::ApplyStyle(const Style& style, const Style& styleOfCut) {
    for (DMLineAnnotation* line : GetLines()) {
        const Style& own = line == &cut ? styleOfCut : style;
        line->SetSelectable(own.selectable);
        line->SetLineThickness(own.lineThickness);
        line->SetColor(own.color);
    }
}

void DMScoutLineAnnotation::StyleAsNormal() {
    constexpr Style normal{false, 2, lightBlue};
    ApplyStyle(normal, normal);
}

void DMScoutLineAnnotation::StyleAsEnd() {
    constexpr Style end{true, 2, green};
    ApplyStyle(end, end);
}

void DMScoutLineAnnotation::StyleAsCurrent() {
    ApplyStyle({true, 2, lightBlue}, {true, 3, white});
}

bool DMScoutLineAnnotation::HitTest(POINT point, int tolerance) const {
    return cut.HitTest(point, tolerance);
}

RECT DMScoutLineAnnotation::GetBoundingRect() const {
    RECT rect;
    for (const DMLineAnnotation* side : GetSides())
        rect = Unite(rect, side->DMLineAnnotation::GetBoundingRect());
    return rect;
}
