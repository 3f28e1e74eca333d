#pragma once

#include "Platform/Drawing/Geometry.h"

#include <unordered_map>

class DMTextAnnotation;

// Where a view has painted the texts of an image, in pixels of the image: there the mouse finds them. Each view has its
// own, for the same text is large in one and small in another.
using TextPlaces = std::unordered_map<const DMTextAnnotation*, RECT>;
