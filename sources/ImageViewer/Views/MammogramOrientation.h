#pragma once

#include "PixelPipeline/DMPipelineMediator.h"
#include "StudyDataModel/Images/DMImageTransformation.h"

class DMFrame;
class DMImage;

// Of its picture as the image is stored, or has been turned for all. It is looked at once.
BreastSide GetBreastSide(DMImage& image);

// How a mammogram has to be turned to lie as all others do, whose side it tells: the breasts back to back, the outer
// half or the head on top. Some devices store it otherwise, and the same lesion would seem to lie elsewhere.
// One that contradicts its picture stays as it is stored.
DMImageTransformation GetUsualMammogramOrientation(const DMFrame& frame);
