#pragma once

#include "StudyDataModel/DMTransformation.h"

// Where the points of stored annotations lie. Annotations live on the image as its pixel aspect ratio stretches it, and
// measurements are stored so. Plain annotations are stored in pixels of the image.
class RecordCoordinates {
public:
    // The transformation stretches the image. Where the ratio is that of the pixel spacing all is stored in pixels of
    // the image, since such images were not stretched when their first measurements were stored.
    RecordCoordinates(const DMTransformation& stretch = {}, bool areAllInPixels = false)
        : stretch(stretch), areAllInPixels(areAllInPixels) {}

    POINT ToOverlay(char letter, POINT point) const {
        return IsInPixels(letter) ? stretch.ImageToDisplayPoint(point) : point;
    }
    POINT ToRecord(char letter, POINT point) const {
        return IsInPixels(letter) ? stretch.DisplayToImagePoint(point) : point;
    }

private:
    bool IsInPixels(char letter) const {
        return areAllInPixels || std::string_view("ACLRT").find(letter) != std::string_view::npos;
    }

    DMTransformation stretch;
    bool areAllInPixels;
};
