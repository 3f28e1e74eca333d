#pragma once

#include "samples/Torso.h"

#include <vector>

namespace samples {

enum class Tissue { Bone, Cartilage, Vessel, GreatVessel, Airway, Nodule };

struct Bead {
    Point centre;
    float width; // half of it, in x and y
    float height;
};

// A rib, a vessel or the like: closely threaded ellipsoid beads
struct Strand {
    Tissue tissue;
    std::vector<Bead> beads;
};

constexpr float beadDistance = 0.4f;

// Those of a chest. Everybody's lungs branch differently, by the seed; the nodule lies in the right upper lobe.
std::vector<Strand> ChestStrands(int seed, float noduleRadius, Posture);

} // namespace samples
