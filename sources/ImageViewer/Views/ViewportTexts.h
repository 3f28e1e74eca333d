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

    ViewportTexts(DMFrameViewBase& view, const SeriesStatus& status);

    // Those without which the picture might be taken for something else. They stay when the user hides the others.
    const std::vector<const DMAnnotation*>& GetWarnings() const { return warnings; }

private:
    void AddWarnings(const SeriesStatus& status);
    void AddWindow();
    const DMAnnotation& AddLine(const std::string& text, const Style& style, std::uint32_t tag = 0); // above the last
    const DMAnnotation& AddText(const std::string& text, PointF place, const Style& style, std::uint32_t tag = 0);

    float line; // the top of the last one, as a fraction of the picture's height
    std::vector<const DMAnnotation*> warnings;
};

// On paper, too, lengths must not pass for true ones when the image only tells the sizes at its detector, nor one of
// two studies of a day for the other, nor the right hand for the left one. Whose image it is stands only where the
// texts name the patient.
void AddNotesForPaper(DMDicomOverlay& texts, const DMDicomOverlayConfiguration* configuration, const DMFrame& frame,
                      bool hasLengths, bool areBothSidesOpen);
