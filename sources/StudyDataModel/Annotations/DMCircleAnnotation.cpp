#include "StudyDataModel/Annotations/DMCircleAnnotation.h"

#include "StudyDataModel/DMTransformation.h"

#include <cmath>

namespace {

// The arc of a greater circle is a straight line on any image.
constexpr double greatestRadius = 10'000'000;

std::optional<DMVector2d> FindCentre(const DMVector2d& a, const DMVector2d& b, const DMVector2d& c) {
    const double turn = (a.x - b.x) * (b.y - c.y) - (b.x - c.x) * (a.y - b.y);
    if (turn == 0)
        return std::nullopt;
    const double ab = (a.Dot(a) - b.Dot(b)) / 2;
    const double bc = (b.Dot(b) - c.Dot(c)) / 2;
    const DMVector2d centre(((b.y - c.y) * ab - (a.y - b.y) * bc) / turn, ((a.x - b.x) * bc - (b.x - c.x) * ab) / turn);
    const bool isRound = std::hypot(centre.x - a.x, centre.y - a.y) <= greatestRadius;
    return isRound ? std::optional(centre) : std::nullopt;
}

DMVector2d ToVector(POINT point) {
    return DMVector2d(point.x, point.y);
}

} // namespace

DMCircleAnnotation::DMCircleAnnotation(POINT first, POINT second, POINT third, bool selectable)
    : DMAnnotation(AnnotationType::Circle, selectable) {
    const auto found = FindCentre(ToVector(first), ToVector(second), ToVector(third));
    if (!found)
        return;
    centre = {static_cast<LONG>(found->x + 0.5), static_cast<LONG>(found->y + 0.5)};
    radius = Distance(centre, first);
    PlaceHandles();
}

DMCircleAnnotation::DMCircleAnnotation(POINT centrePoint, double length, bool selectable)
    : DMAnnotation(AnnotationType::Circle, selectable), centre(centrePoint), radius(length) {
    PlaceHandles();
}

std::unique_ptr<DMAnnotation> DMCircleAnnotation::ReadRecord(const AnnotationRecord& record,
                                                             const DMTransformation& transformation) {
    const auto [x, y, radius] = record.ReadIntegers<3>();
    if (radius <= 0)
        return nullptr;
    return std::make_unique<DMCircleAnnotation>(transformation.ImageToDisplayPoint({x, y}), radius, true);
}

void DMCircleAnnotation::PlaceHandles() {
    SetAdjustmentPoints({{static_cast<LONG>(centre.x - radius), centre.y},
                         {centre.x, static_cast<LONG>(centre.y - radius)},
                         {static_cast<LONG>(centre.x + radius), centre.y},
                         {centre.x, static_cast<LONG>(centre.y + radius)}});
}

void DMCircleAnnotation::WriteRecord(std::string& records, const DMTransformation& transformation) const {
    AppendRecord(records, 'C', transformation.DisplayToImagePoint(centre));
}

void DMCircleAnnotation::AppendRecord(std::string& records, char letter, POINT storedCentre) const {
    AnnotationRecord::Append(records, letter, std::array{storedCentre});
    records.append(" ").append(std::to_string(static_cast<int>(radius)));
}

bool DMCircleAnnotation::HitTest(POINT point, int tolerance) const {
    return IsNearPoint(point, centre, tolerance) || std::abs(Distance(point, centre) - radius) <= tolerance ||
           IsOnAdjustmentPoint(point);
}

void DMCircleAnnotation::Move(int dx, int dy) {
    centre = {centre.x + dx, centre.y + dy};
    DMAnnotation::Move(dx, dy);
}

void DMCircleAnnotation::PlaceAdjustmentPoint(int index, POINT position) {
    SetAdjustmentPoint(index, position);
    radius = Distance(centre, position);
    PlaceHandles();
}

RECT DMCircleAnnotation::GetBoundingRect() const {
    return Inflate({centre.x, centre.y, centre.x, centre.y}, static_cast<int>(radius));
}

std::optional<std::pair<DMVector2d, DMVector2d>> DMCircleAnnotation::IntersectLine(const DMVector2d& a,
                                                                                   const DMVector2d& b) const {
    const DMVector2d along(b.x - a.x, b.y - a.y);
    const DMVector2d fromCentre(a.x - centre.x, a.y - centre.y);
    // The points a + t * along that lie on the circle solve a quadratic equation in t.
    const double square = along.Dot(along);
    const double linear = 2 * fromCentre.Dot(along);
    const double discriminant = linear * linear - 4 * square * (fromCentre.Dot(fromCentre) - radius * radius);
    if (square == 0 || discriminant < 0)
        return std::nullopt;
    const auto pointAt = [&](double t) { return DMVector2d(a.x + t * along.x, a.y + t * along.y); };
    const double root = std::sqrt(discriminant);
    return std::pair(pointAt((root - linear) / (2 * square)), pointAt((-linear - root) / (2 * square)));
}
