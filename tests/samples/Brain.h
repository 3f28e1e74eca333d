#pragma once

#include "samples/Geometry.h"

namespace samples {

enum class Contrast { T1, T2, Flair };

// The signal of a head at a place, about 0 to 1500. The origin lies in the middle of the brain. Spots in the white
// matter grow in number with `spots`.
float BrainSignal(Point, Contrast, int spots);

} // namespace samples
