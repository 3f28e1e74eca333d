#pragma once

#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/DMImageTransformation.h"

class DMImage;

// The letters at the edges of an image that tell which way the patient lies.
class DMPositionOverlay : public DMOverlay {
public:
    // The area is the shown part of the image, in the coordinates of its annotations. An image that is not loaded
    // throws DMException.
    DMPositionOverlay(const DMImage* image, const RECT& imageArea, const DMImageTransformation& transformation);

    // The image may be another one: its own letters are shown.
    void Update(const DMImage& image, const RECT& imageArea, const DMImageTransformation& transformation);
};
