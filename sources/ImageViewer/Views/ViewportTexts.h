#pragma once

#include "Platform/Drawing/ColorsAndFonts.h"
#include "Platform/Drawing/Geometry.h"
#include "StudyDataModel/Images/DMDicomOverlay.h"

#include <cstdint>
#include <string>
#include <vector>

class DMFrame;
class DMFrameViewBase;
struct SeriesStatus;

// The texts over the picture of a viewport: what its overlay configuration says and, at the bottom left above that,
// what tells this picture from others and is not said yet.
class ViewportTexts : public DMDicomOverlay {
public:
    struct Style {
        LONG fontHeight; // in a picture of 400 pixels
        COLORREF color;
    };
    static constexpr Style warning{-11, RGB(0xff, 0xb0, 0x30)};

    ViewportTexts(DMFrameViewBase& view, const SeriesStatus& status);

    // Those without which the picture might be taken for something else. They stay when the user hides the others.
    const std::vector<const DMAnnotation*>& GetWarnings() const { return warnings; }

private:
    void AddWindow();
    void AddLine(const std::string& text, const Style& style); // above the last, unless it is empty
    void AddWarning(const std::string& text, const Style& style = warning);

    float line; // the top of the last one, as a fraction of the picture's height
    std::vector<const DMAnnotation*> warnings;
};

// "Not shown: 5. Not loaded: 3." Radiographs and series that no viewport has; empty but in the first viewport of a
// monitor that has an image.
std::string DescribeImagesWithoutPlace(const DMFrameViewBase& viewport, const SeriesStatus& status);

// On paper, too, lengths must not pass for true ones when the image only tells the sizes at its detector, nor one of
// two studies of a day for the other, nor the right hand for the left one. Whose image it is stands only where the
// texts name the patient.
void AddNotesForPaper(DMDicomOverlay& texts, const DMDicomOverlayConfiguration* configuration, const DMFrame& frame,
                      bool hasLengths, bool areBothSidesOpen);
