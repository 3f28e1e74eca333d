#pragma once

#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/DMImageTransformation.h"

class DMImage;

// The letters at the edges of an image that tell which way the patient lies.
class DMPositionOverlay : public DMOverlay {
public:
    DMPositionOverlay(const DMImage* image, const RECT& imageArea, const DMImageTransformation& transformation);

    void Update(const RECT& imageArea, const DMImageTransformation& transformation);

    // Up to three letters for the direction, the main one first: "L", "PH", "" when none leads.
    static std::string OrientationLetters(double x, double y, double z);
    static char OppositeLetter(char letter);

private:
    void ReadLabels(const DMImage& image);
    void BuildLabels();

    RECT area;
    DMImageTransformation imageTransformation;
    std::string left, right, top, bottom;
};
