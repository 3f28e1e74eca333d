#pragma once

#include "StudyDataModel/Annotations/DMVector2d.h"

#include <array>

// What the shapes of a total hip measurement are made of: both points of the horizontal line; the centre and a point of
// the circle on the right and on the left side; five points of the axis of the right and of the left femur; the right
// and the left landmark below the hip.
using TotalHipPoints = std::array<POINT, 18>;

// What the user points at to begin a total hip measurement.
struct TotalHipLandmarks {
    DMVector2d GetAcross() const; // along the horizontal line; both have the length 1
    DMVector2d GetDown() const;
    TotalHipPoints PlaceShapes() const; // of a usual size, to be adjusted

    POINT horizontalStart, horizontalEnd;
    POINT rightCentre, leftCentre; // of rotation
    POINT rightFemur, leftFemur;
};

// Stored measurements may have the end point of an axis that nobody has fitted beside the femur, as if the user had
// placed it there.
void RenewUntouchedAxes(TotalHipPoints& points);
