#pragma once

#include "StudyDataModel/Images/DMTransformation.h"

// Where the points of stored annotations lie. Annotations live on the image as its pixel aspect ratio stretches it, and
// measurements are stored so. Plain annotations are stored in pixels of the image.
class RecordCoordinates {
public:
    struct Place {
        double x = 0;
        double y = 0;
    };

    // The transformation stretches the image. Where the ratio is that of the pixel spacing all is stored in pixels of
    // the image, since such images were not stretched when their first measurements were stored.
    RecordCoordinates(const DMTransformation& stretch = {}, bool areAllInPixels = false)
        : stretch(stretch), areAllInPixels(areAllInPixels) {}

    POINT ToOverlay(char letter, const Place& place) const;
    // Leads back to the same point: in whole pixels if possible, else with a fraction.
    Place ToRecord(char letter, POINT point) const;

private:
    bool IsInPixels(char letter) const;

    DMTransformation stretch;
    bool areAllInPixels;
};
