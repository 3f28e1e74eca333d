#include "StudyDataModel/Annotations/TotalHipLandmarks.h"

#include "StudyDataModel/Annotations/DMVector2d.h"

#include <algorithm>

namespace {

// Two lines across the femur and the end point of its axis, in pixels from the femur along the horizontal line and
// down.
std::array<POINT, 5> PlaceAxis(POINT femur, const DMVector2d& across, const DMVector2d& down, double endPoint) {
    const auto at = [&](double right, double below) {
        return (DMVector2d(femur) + across.Scaled(right) + down.Scaled(below)).Round();
    };
    return {at(-100, -50), at(100, -50), at(-80, 75), at(80, 75), at(endPoint, -200)};
}

// Between the centre and the line down through the femur, and twice as far below as these are apart.
POINT PlaceLandmark(POINT centrePoint, POINT femurPoint, const DMVector2d& down) {
    const DMVector2d centre(centrePoint);
    const DMVector2d femur(femurPoint);
    const DMVector2d foot = femur + down.Scaled((centre - femur).Dot(down));
    return (foot.Midpoint(centre) + down.Scaled(2 * (foot - centre).Length())).Round();
}

} // namespace

TotalHipPoints TotalHipLandmarks::PlaceShapes() const {
    DMVector2d across = DMVector2d(horizontalEnd) - DMVector2d(horizontalStart);
    across.Normalize();
    if (across.Length() == 0)
        across = {1, 0};
    DMVector2d down(-across.y, across.x);
    if (down.Dot(DMVector2d(rightFemur) - DMVector2d(rightCentre)) < 0)
        down = down.Scaled(-1);

    constexpr LONG radius = 150;
    TotalHipPoints points{horizontalStart, horizontalEnd,
                          rightCentre,     {rightCentre.x + radius, rightCentre.y},
                          leftCentre,      {leftCentre.x + radius, leftCentre.y}};
    std::ranges::copy(PlaceAxis(rightFemur, across, down, -200), points.begin() + 6);
    std::ranges::copy(PlaceAxis(leftFemur, across, down, 200), points.begin() + 11);
    points[16] = PlaceLandmark(rightCentre, rightFemur, down);
    points[17] = PlaceLandmark(leftCentre, leftFemur, down);
    return points;
}
