#pragma once

#include "StudyDataModel/Images/DMImageTransformation.h"

class DMFrame;

// How a mammogram has to be turned to lie as all others do, whose side it tells: the breasts back to back, the outer
// half or the head on top. Some devices store it otherwise, and the same lesion would seem to lie elsewhere.
DMImageTransformation GetUsualMammogramOrientation(const DMFrame& frame);
