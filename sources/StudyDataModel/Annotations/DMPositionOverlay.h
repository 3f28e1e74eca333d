#pragma once

#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Images/DMImageTransformation.h"

#include <string>

class DMFrame;

// As "L\P" or "AF\HL": where the rows and the columns of the image lead. Empty when it does not tell.
std::string GetPatientOrientation(const DMFrame& frame);

// The letters at the edges of an image that tell which way the patient lies. Where it does not tell, a mirrored one
// says that it is mirrored.
class DMPositionOverlay : public DMOverlay {
public:
    // The area is the shown part of the image, in the coordinates of its annotations. A frame whose image is not loaded
    // throws DMException.
    DMPositionOverlay(const DMFrame& frame, const RECT& imageArea, const DMImageTransformation& transformation);

    // The frame may be another one, also of the same image: its own letters are shown.
    void Update(const DMFrame& frame, const RECT& imageArea, const DMImageTransformation& transformation);
};
