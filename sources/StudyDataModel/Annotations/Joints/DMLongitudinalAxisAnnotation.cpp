#include "StudyDataModel/Annotations/Joints/DMLongitudinalAxisAnnotation.h"

namespace {

// Each line begins at its left end.
std::array<POINT, 4> OrderLines(const std::array<POINT, 4>& points) {
    const auto fromLeft = [](POINT a, POINT b) { return b.x < a.x ? std::pair(b, a) : std::pair(a, b); };
    const auto [a, b] = fromLeft(points[0], points[1]);
    const auto [c, d] = fromLeft(points[2], points[3]);
    return {a, b, c, d};
}

} // namespace

DMLongitudinalAxisAnnotation::DMLongitudinalAxisAnnotation(const std::array<POINT, 4>& points, bool selectable)
    : DMLongitudinalAxisAnnotation(OrderLines(points), {}, selectable) {
    placed = {.firstLine = true, .secondLine = true};
    DMLongitudinalAxisAnnotation::Reshape();
}

DMLongitudinalAxisAnnotation::DMLongitudinalAxisAnnotation(const std::array<POINT, 4>& points, POINT endPoint,
                                                           bool selectable)
    : DMAnnotation(AnnotationType::LongitudinalAxis, selectable),
      firstLine(points[0], points[1], selectable),
      secondLine(points[2], points[3], selectable),
      axis(Midpoint(points[0], points[1]), Midpoint(points[2], points[3]), endPoint, true) {
    SetAdjustmentPoints({points[0], points[1], points[2], points[3], endPoint});
    constexpr int rounding = 1;
    const POINT first = axis.GetAdjustmentPoint(0), second = axis.GetAdjustmentPoint(1);
    const bool isFitted = !IsNearPoint(endPoint, first, rounding);
    placed = {isFitted, isFitted, isFitted && endPoint != Midpoint(first, second)};
}

std::unique_ptr<DMAnnotation> DMLongitudinalAxisAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto [a, b, c, d, endPoint] = record.ReadPoints<5>();
    return std::make_unique<DMLongitudinalAxisAnnotation>(std::array{a, b, c, d}, endPoint, true);
}

void DMLongitudinalAxisAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    AnnotationRecord::Append(records, 'G', GetAdjustmentPoints(), coordinates);
}

bool DMLongitudinalAxisAnnotation::HitTest(POINT point, int tolerance) const {
    return firstLine.HitTest(point, tolerance) || secondLine.HitTest(point, tolerance) ||
           axis.HitTest(point, tolerance);
}

void DMLongitudinalAxisAnnotation::PlaceAdjustmentPoint(int index, POINT position) {
    (index < 2 ? placed.firstLine : index < 4 ? placed.secondLine : placed.endPoint) = true;
    DMAnnotation::PlaceAdjustmentPoint(index, position);
}

std::function<void()> DMLongitudinalAxisAnnotation::KeepShape() {
    return [this, restore = DMAnnotation::KeepShape(), formerly = placed] {
        placed.endPoint = true; // where it was
        restore();
        placed = formerly;
    };
}

RECT DMLongitudinalAxisAnnotation::GetBoundingRect() const {
    const POINT end = GetAdjustmentPoint(4);
    return Unite(Unite(firstLine.GetBoundingRect(), secondLine.GetBoundingRect()), {end.x, end.y, end.x, end.y});
}

void DMLongitudinalAxisAnnotation::Recalculate() {
    CopyAttributesTo(firstLine);
    CopyAttributesTo(secondLine);
    CopyAttributesTo(axis);
}

void DMLongitudinalAxisAnnotation::Reshape() {
    const auto& points = GetAdjustmentPoints();
    firstLine.SetPoints(points[0], points[1]);
    secondLine.SetPoints(points[2], points[3]);
    const POINT first = Midpoint(points[0], points[1]);
    const POINT second = Midpoint(points[2], points[3]);
    if (!placed.endPoint)
        SetAdjustmentPoint(4, IsFitted() ? Midpoint(first, second) : first);
    axis.SetPoints(first, second, GetAdjustmentPoint(4));
}
