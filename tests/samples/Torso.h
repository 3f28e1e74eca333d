#pragma once

#include "samples/Geometry.h"

namespace samples {

// The soft tissue, spine and breastbone of an upper body, as densities in Hounsfield units that can be asked for at any
// place. The origin lies in the middle of the chest.

enum class Posture { Lying, Standing };

struct Ellipse {
    float halfWidth;
    float halfDepth;
    float middle; // in y
};

constexpr float vertebraHeight = 24;

Ellipse RibCage(float z);                      // its inside
float InsideLung(Point);                       // in millimetres; below 0 outside
float TorsoDensity(Point, Posture, bool fine); // fine: with the texture of the tissues

} // namespace samples
