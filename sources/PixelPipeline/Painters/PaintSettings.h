#pragma once

#include "PixelPipeline/Painters/Outline.h"
#include "StudyDataModel/Annotations/DMVector2d.h"
#include "StudyDataModel/Annotations/TextPlaces.h"

#include <optional>

class DMAnnotation;
class DMViewPortPresentationState;

// Which annotations get a contrasting outline
enum class OutlineMode { AsAnnotated = 0, All = 1, None = 2 };

// Where the annotations of a picture are painted, and in what looks.
struct PaintSettings {
    const DMViewPortPresentationState& state; // of the picture; it must outlive the painting
    RECT imageRect;                           // that the picture fills on the device
    POINT offset;                             // of the viewport on the device
    bool monochrome = false;                  // all in black
    OutlineMode outlineMode = OutlineMode::AsAnnotated;
    std::optional<COLORREF> overrideColor; // for all that is not selected
    std::optional<double> overrideLineThickness;
    double screenScale = 1;           // pixels of the device for one of a screen of 96 dpi
    TextPlaces* textPlaces = nullptr; // learns where texts have been painted

    // From a point of an annotation in image pixels. An annotation that the user drags is displaced.
    POINT ImageToDevice(const DMAnnotation& annotation, const DMVector2d& point) const;
    POINT ImageToDevice(const DMAnnotation& annotation, POINT point) const {
        return ImageToDevice(annotation, DMVector2d(point));
    }
    RECT DeviceToImage(const RECT& rect) const;

    COLORREF GetColor(const DMAnnotation& annotation) const;
    COLORREF GetOutlineColor(const DMAnnotation& annotation) const;
    Outline GetOutline(const DMAnnotation& annotation) const;
    int GetPenWidth(const DMAnnotation& annotation) const;
    int Scale(int pixels) const; // from those of a screen of 96 dpi

private:
    COLORREF ChooseColor(const DMAnnotation& annotation) const;
    COLORREF ToShownColor(COLORREF color) const; // as the output has it
};
