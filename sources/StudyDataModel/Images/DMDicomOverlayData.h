#pragma once

#include "Platform/Drawing/ColorsAndFonts.h"
#include "Platform/Drawing/Geometry.h"
#include "StudyDataModel/Annotations/TextAlignment.h"

#include <cstdint>
#include <string>

class DMDicomTreeElement;

// One text of a DICOM overlay: the attribute that it shows, its place and its looks.
class DMDicomOverlayData {
public:
    // Looks like the user's annotations until it is given a font, colour and outline of its own.
    explicit DMDicomOverlayData(std::uint32_t dicomTag);

    void SetPrefixFromResource(unsigned stringId);
    void SetSuffixFromResource(unsigned stringId);

    // What stands over a frame of the image: "NAME : Doe, John ". Empty when it lacks the attribute. Window centre and
    // width of a grey image always have a text, because they are those of the view.
    std::string GetText(const DMDicomTreeElement& element, int frameNumber = 1) const;

    std::uint32_t dicomTag;
    TextAlignment alignment = TextAlignment::Left;
    float x = 0; // fractions of the view
    float y = 0;
    std::string prefix; // empty: the name of the attribute
    std::string suffix;
    LOGFONT font;
    COLORREF color;
    bool fontOutline;
    bool roundedOff = false; // decimal numbers get as many digits as told below
    int roundOffDigits = 0;

    // Kept for the settings only.
    std::string formatString;
    RECT rectangle;
    bool extended = false;
    bool opaque = false;

private:
    std::string FormatValue(const std::string& value) const;
};
