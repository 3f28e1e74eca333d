#pragma once

#include "Platform/Types.h"

#include <array>

// What the shapes of a total hip measurement are made of: both points of the horizontal line; the centre and a point of
// the circle on the right and on the left side; five points of the axis of the right and of the left femur; the right
// and the left landmark below the hip.
using TotalHipPoints = std::array<POINT, 18>;

// What the user points at to begin a total hip measurement.
struct TotalHipLandmarks {
    TotalHipPoints PlaceShapes() const; // of a usual size, to be adjusted

    POINT horizontalStart, horizontalEnd;
    POINT rightCentre, leftCentre; // of rotation
    POINT rightFemur, leftFemur;
};
