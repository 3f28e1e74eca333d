#pragma once

#include "samples/Geometry.h"
#include "samples/Picture.h"

#include <vector>

namespace samples {

// An upper body that can be cut into slices and shone through. All lengths are in millimetres, all densities in
// Hounsfield units.
class Thorax {
public:
    enum class Tissue { Bone, Cartilage, Vessel, GreatVessel, Airway, Nodule };
    enum class Direction { FromBehind, FromTheSide };

    // Ribs, vessels and the like are strands: closely threaded ellipsoid beads.
    struct Bead {
        Point centre;
        float width; // half of it, in x and y
        float height;
    };
    struct Strand {
        Tissue tissue;
        std::vector<Bead> beads;
    };

    // Everybody is a little different; the nodule lies in the right upper lobe.
    enum class Posture { Lying, Standing };
    Thorax(int seed, float noduleRadius, Posture);

    // One slice at z; `left` and `front` are the centre of its first pixel.
    Picture Slice(float z, float left, float front, float spacing, int matrix) const;

    // What lies in the way of each ray, in millimetres of water. The first pixel's centre is at (left, top).
    Picture Shadow(Direction, float left, float top, float spacing, int columns, int rows) const;

private:
    float Density(Point, bool fine) const;
    float Belly(Point, float texture) const;
    float SoftTissue(Point, float belowSkin, float insideCage, float texture) const;
    float OutsideMediastinum(Point) const;
    float InsideLung(Point) const;
    float Spine(Point, float around) const;

    void AddRibs();
    void AddShoulders();
    void AddGreatVessels();
    void AddAirways();
    void AddLungVessels(float side);

    int seed;
    Posture posture;
    std::vector<Strand> strands;
};

} // namespace samples
