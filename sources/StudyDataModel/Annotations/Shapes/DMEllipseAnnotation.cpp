#include "StudyDataModel/Annotations/Shapes/DMEllipseAnnotation.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Annotations/DMVector2d.h"
#include "StudyDataModel/Annotations/Shapes/EllipseFit.h"

#include <cmath>
#include <numbers>

namespace {

constexpr int rotationHandle = 4;

} // namespace

DMEllipseAnnotation::DMEllipseAnnotation(const std::array<POINT, 6>& points, bool selectable)
    : DMAnnotation(AnnotationType::Ellipse, selectable), centre(points[0]) {
    std::array<DMVector2d, 6> vectors;
    std::ranges::transform(points, vectors.begin(), [](POINT point) { return DMVector2d(point); });
    if (const auto ellipse = FitEllipse(vectors)) {
        centre = ellipse->centre.Round();
        semiAxisA = ellipse->semiAxisA;
        semiAxisB = ellipse->semiAxisB;
        angle = ellipse->angle;
    }
    PlaceHandles();
}

DMEllipseAnnotation::DMEllipseAnnotation(POINT centrePoint, double a, double b, double radians, bool selectable)
    : DMAnnotation(AnnotationType::Ellipse, selectable),
      centre(centrePoint),
      semiAxisA(a),
      semiAxisB(b),
      angle(radians) {
    PlaceHandles();
}

std::unique_ptr<DMAnnotation> DMEllipseAnnotation::ReadRecord(const AnnotationRecord& record) {
    const auto [centre] = record.ReadPoints<1>();
    const auto [x, y, a, b, radians] = record.ReadReals<5>();
    return std::make_unique<DMEllipseAnnotation>(centre, a, b, radians, true);
}

void DMEllipseAnnotation::WriteRecord(std::string& records, const RecordCoordinates& coordinates) const {
    AnnotationRecord::Append(records, '@', std::array{centre}, coordinates);
    records.append(" ").append(FormatExactly(semiAxisA));
    records.append(" ").append(FormatExactly(semiAxisB));
    records.append(" ").append(FormatNumber(angle, 4));
}

POINT DMEllipseAnnotation::PointAt(double alongA, double alongB) const {
    DMVector2d offset(alongA, alongB);
    offset.Rotate(angle);
    return {static_cast<LONG>(centre.x + offset.x), static_cast<LONG>(centre.y + offset.y)};
}

void DMEllipseAnnotation::PlaceHandles() {
    constexpr double diagonal = std::numbers::sqrt2 / 2;
    SetAdjustmentPoints({PointAt(-semiAxisA, 0), PointAt(semiAxisA, 0), PointAt(0, -semiAxisB), PointAt(0, semiAxisB),
                         PointAt(semiAxisA * diagonal, semiAxisB * diagonal)});
}

bool DMEllipseAnnotation::IsInside(POINT point, int margin) const {
    const double a = semiAxisA + margin;
    const double b = semiAxisB + margin;
    DMVector2d offset = DMVector2d(point) - DMVector2d(centre);
    offset.Rotate(-angle);
    return a > 0 && b > 0 && std::hypot(offset.x / a, offset.y / b) <= 1;
}

bool DMEllipseAnnotation::HitTest(POINT point, int tolerance) const {
    return IsNearPoint(point, centre, tolerance) || (IsInside(point, tolerance) && !IsInside(point, -tolerance)) ||
           IsOnAdjustmentPoint(point);
}

void DMEllipseAnnotation::Move(int dx, int dy) {
    centre = {centre.x + dx, centre.y + dy};
    PlaceHandles();
}

void DMEllipseAnnotation::PlaceAdjustmentPoint(int index, POINT position) {
    if (index > rotationHandle)
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Invalid adjustment point index\n");
    SetAdjustmentPoint(index, position);
    DMVector2d offset = DMVector2d(position) - DMVector2d(centre);
    offset.Rotate(-angle);
    if (index < 2)
        semiAxisA = std::abs(offset.x);
    else if (index < rotationHandle)
        semiAxisB = std::abs(offset.y);
    PlaceHandles();
}

std::function<void()> DMEllipseAnnotation::KeepShape() {
    return [this, place = centre, a = semiAxisA, b = semiAxisB, radians = angle] {
        centre = place;
        semiAxisA = a;
        semiAxisB = b;
        angle = radians;
        PlaceHandles();
    };
}

bool DMEllipseAnnotation::IsOnRotationHandle(POINT point, int tolerance) const {
    return IsNearPoint(GetRotationHandle(), point, tolerance) || FindAdjustmentPointAt(point) == rotationHandle;
}

void DMEllipseAnnotation::RotateWithHandle(POINT position) {
    constexpr double fullTurn = 2 * std::numbers::pi;
    const DMVector2d handle = DMVector2d(GetRotationHandle()) - DMVector2d(centre);
    angle += handle.SignedAngle(DMVector2d(position) - DMVector2d(centre));
    angle -= fullTurn * std::floor(angle / fullTurn);
    PlaceHandles();
}

RECT DMEllipseAnnotation::GetBoundingRect() const {
    const double sine = std::sin(angle);
    const double cosine = std::cos(angle);
    const auto width = static_cast<LONG>(std::ceil(std::hypot(semiAxisA * cosine, semiAxisB * sine)));
    const auto height = static_cast<LONG>(std::ceil(std::hypot(semiAxisA * sine, semiAxisB * cosine)));
    return {centre.x - width, centre.y - height, centre.x + width, centre.y + height};
}
