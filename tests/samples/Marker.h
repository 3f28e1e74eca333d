#pragma once

#include "samples/Picture.h"

#include <string_view>

namespace samples {

// Draws the lead letters that a radiographer lays on the detector. Known are C, L, M, O and R.
void DrawMarker(Picture&, std::string_view text, float left, float top, float height, float value);

} // namespace samples
