#pragma once

#include "samples/Picture.h"
#include "samples/Strands.h"

namespace samples {

// A chest that can be cut into slices and shone through. All lengths are in millimetres, all densities in Hounsfield
// units.
class Thorax {
public:
    enum class Direction { FromBehind, FromTheSide };

    Thorax(int seed, float noduleRadius, Posture posture)
        : strands(ChestStrands(seed, noduleRadius, posture)), posture(posture) {}

    // One slice at z; `left` and `front` are the centre of its first pixel.
    Picture Slice(float z, float left, float front, float spacing, int matrix) const;

    // What lies in the way of each ray, in millimetres of water. The first pixel's centre is at (left, top).
    Picture Shadow(Direction, float left, float top, float spacing, int columns, int rows) const;

private:
    Picture SoftShadow(Direction, float left, float top, float spacing, int columns, int rows) const;

    std::vector<Strand> strands;
    Posture posture;
};

} // namespace samples
