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
    points[16] = rightFemur;
    points[17] = leftFemur;
    return points;
}
