#pragma once

#include "StudyDataModel/Annotations/DMOverlay.h"

class DMDicomOverlayConfiguration;
class DMDicomTreeElement;

// The texts that a configuration shows over a frame of an image: name, date, window. Without either of them there are
// none.
class DMDicomOverlay : public DMOverlay {
public:
    DMDicomOverlay(const DMDicomOverlayConfiguration* configuration, const DMDicomTreeElement* image,
                   int frameNumber = 1);
};
