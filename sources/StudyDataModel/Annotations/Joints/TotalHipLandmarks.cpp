#include "StudyDataModel/Annotations/Joints/TotalHipLandmarks.h"

#include "StudyDataModel/Annotations/DMAnnotation.h"
#include "StudyDataModel/Annotations/DMVector2d.h"

#include <algorithm>

namespace {

// Two lines across the femur, in pixels from its landmark along the horizontal line and down, and the end point of an
// axis that is not fitted yet.
std::array<POINT, 5> PlaceAxis(POINT femur, const DMVector2d& across, const DMVector2d& down) {
    const auto at = [&](double right, double below) {
        return (DMVector2d(femur) + across.Scaled(right) + down.Scaled(below)).Round();
    };
    const POINT left = at(-100, -50), right = at(100, -50);
    return {left, right, at(-80, 75), at(80, 75), DMAnnotation::Midpoint(left, right)};
}

} // namespace

DMVector2d TotalHipLandmarks::GetAcross() const {
    DMVector2d across = DMVector2d(horizontalEnd) - DMVector2d(horizontalStart);
    across.Normalize();
    return across.Length() == 0 ? DMVector2d(1, 0) : across;
}

DMVector2d TotalHipLandmarks::GetDown() const {
    const DMVector2d across = GetAcross(), down(-across.y, across.x);
    return down.Dot(DMVector2d(rightFemur) - DMVector2d(rightCentre)) < 0 ? down.Scaled(-1) : down;
}

TotalHipPoints TotalHipLandmarks::PlaceShapes() const {
    constexpr LONG radius = 150;
    TotalHipPoints points{horizontalStart, horizontalEnd,
                          rightCentre,     {rightCentre.x + radius, rightCentre.y},
                          leftCentre,      {leftCentre.x + radius, leftCentre.y}};
    std::ranges::copy(PlaceAxis(rightFemur, GetAcross(), GetDown()), points.begin() + 6);
    std::ranges::copy(PlaceAxis(leftFemur, GetAcross(), GetDown()), points.begin() + 11);
    points[16] = rightFemur;
    points[17] = leftFemur;
    return points;
}

void RenewUntouchedAxes(TotalHipPoints& points) {
    const TotalHipLandmarks landmarks{points[0], points[1], points[2], points[4], points[16], points[17]};
    constexpr double formerDistance = 200;
    constexpr int tolerance = 10; // the horizontal line may have been turned since
    const auto renew = [&](std::size_t axis, POINT femur, double side) {
        const DMVector2d beside = landmarks.GetAcross().Scaled(side) - landmarks.GetDown();
        const POINT former = (DMVector2d(femur) + beside.Scaled(formerDistance)).Round();
        if (DMAnnotation::IsNearPoint(points[axis + 4], former, tolerance))
            points[axis + 4] = DMAnnotation::Midpoint(points[axis], points[axis + 1]);
    };
    renew(6, landmarks.rightFemur, -1);
    renew(11, landmarks.leftFemur, 1);
}
