#include "StudyDataModel/Annotations/Shapes/DMCircleAnnotation.h"

#include <cmath>

DMCircleAnnotation::DMCircleAnnotation(const Circle& shape, bool selectable)
    : DMAnnotation(AnnotationType::Circle, selectable), circle(shape) {
    PlaceHandles();
}

std::unique_ptr<DMAnnotation> DMCircleAnnotation::ReadRecord(const AnnotationRecord& record) {
    const Circle circle = Circle::Read(record);
    return circle.radius > 0 ? std::make_unique<DMCircleAnnotation>(circle, true) : nullptr;
}

void DMCircleAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    circle.AppendRecord(records, 'C', coordinates);
}

void DMCircleAnnotation::PlaceHandles() {
    const auto& [centre, radius] = circle;
    SetAdjustmentPoints({{static_cast<LONG>(centre.x - radius), centre.y},
                         {centre.x, static_cast<LONG>(centre.y - radius)},
                         {static_cast<LONG>(centre.x + radius), centre.y},
                         {centre.x, static_cast<LONG>(centre.y + radius)}});
}

bool DMCircleAnnotation::HitTest(POINT point, int tolerance) const {
    return IsNearPoint(point, circle.centre, tolerance) ||
           std::abs(Distance(point, circle.centre) - circle.radius) <= tolerance || IsOnAdjustmentPoint(point);
}

void DMCircleAnnotation::Move(int dx, int dy) {
    circle.centre = {circle.centre.x + dx, circle.centre.y + dy};
    DMAnnotation::Move(dx, dy);
}

void DMCircleAnnotation::PlaceAdjustmentPoint(int index, POINT position) {
    SetAdjustmentPoint(index, position);
    circle.radius = Distance(circle.centre, position);
    PlaceHandles();
}

std::function<void()> DMCircleAnnotation::KeepShape() {
    return [this, shape = circle] {
        circle = shape;
        PlaceHandles();
    };
}

RECT DMCircleAnnotation::GetBoundingRect() const {
    const auto& [centre, radius] = circle;
    return Inflate({centre.x, centre.y, centre.x, centre.y}, static_cast<int>(radius));
}

std::optional<std::pair<DMVector2d, DMVector2d>> DMCircleAnnotation::IntersectLine(const DMVector2d& a,
                                                                                   const DMVector2d& b) const {
    // The points a + t * along that lie on the circle solve a quadratic equation in t.
    const DMVector2d along = b - a;
    const DMVector2d fromCentre = a - DMVector2d(circle.centre);
    const double square = along.Dot(along);
    const double linear = 2 * fromCentre.Dot(along);
    const double constant = fromCentre.Dot(fromCentre) - circle.radius * circle.radius;
    const double discriminant = linear * linear - 4 * square * constant;
    if (square == 0 || discriminant < 0)
        return std::nullopt;
    const double root = std::sqrt(discriminant);
    return std::pair(a + along.Scaled((-linear + root) / (2 * square)),
                     a + along.Scaled((-linear - root) / (2 * square)));
}
