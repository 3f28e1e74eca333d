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

    // Reads the letters anew, since those of an earlier image would name the wrong sides.
    void Update(const DMImage& image, const RECT& imageArea, const DMImageTransformation& transformation);

private:
    struct Letters {
        std::string left, right, top, bottom;

        bool operator==(const Letters&) const = default;
    };

    static Letters ReadLetters(const DMImage& image);
    RECT GetLabelArea() const;
    void BuildLabels();

    RECT area;
    DMImageTransformation imageTransformation;
    Letters letters;
};
