#include "StudyDataModel/Annotations/Shapes/DMArrowHeadAnnotation.h"

#include <cmath>

namespace {

constexpr double barbAngle = 35 * 3.1415 / 180; // with the shaft, in radians

POINT BarbEnd(POINT tip, double length, double direction) {
    return {tip.x - static_cast<LONG>(length * std::cos(direction) + 0.5),
            tip.y - static_cast<LONG>(length * std::sin(direction) + 0.5)};
}

} // namespace

DMArrowHeadAnnotation::DMArrowHeadAnnotation(POINT base, POINT tip, double barbFraction, bool selectable)
    : DMAnnotation(AnnotationType::ArrowHead, selectable),
      fraction(barbFraction),
      firstBarb(tip, tip, selectable),
      secondBarb(tip, tip, selectable) {
    SetPoints(base, tip);
}

void DMArrowHeadAnnotation::SetPoints(POINT base, POINT tip) {
    SetAdjustmentPoints({base, tip});
    DMArrowHeadAnnotation::Reshape();
}

void DMArrowHeadAnnotation::Reshape() {
    const POINT base = GetAdjustmentPoint(0);
    const POINT tip = GetAdjustmentPoint(1);
    const double direction = std::atan2(tip.y - base.y, tip.x - base.x);
    const double length = Distance(base, tip) * fraction;
    firstBarb.SetPoints(BarbEnd(tip, length, direction - barbAngle), tip);
    secondBarb.SetPoints(BarbEnd(tip, length, direction + barbAngle), tip);
}

void DMArrowHeadAnnotation::Recalculate() {
    CopyAttributesTo(firstBarb);
    CopyAttributesTo(secondBarb);
}

bool DMArrowHeadAnnotation::HitTest(POINT point, int tolerance) const {
    return firstBarb.HitTest(point, tolerance) || secondBarb.HitTest(point, tolerance);
}

RECT DMArrowHeadAnnotation::GetBoundingRect() const {
    return Unite(firstBarb.GetBoundingRect(), secondBarb.GetBoundingRect());
}
