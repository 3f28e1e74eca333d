#pragma once

#include "Platform/Types.h"
#include "StudyDataModel/Annotations/DMVector2d.h"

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

    // From a point of an annotation in image pixels. An annotation that the user drags is displaced.
    POINT ImageToDevice(const DMAnnotation& annotation, const DMVector2d& point) const;
    POINT ImageToDevice(const DMAnnotation& annotation, POINT point) const {
        return ImageToDevice(annotation, DMVector2d(point));
    }
    RECT DeviceToImage(const RECT& rect) const;

    COLORREF GetColor(const DMAnnotation& annotation) const;
    COLORREF GetOutlineColor(const DMAnnotation& annotation) const;
    std::optional<COLORREF> FindOutlineColor(const DMAnnotation& annotation) const; // none without an outline
    int GetPenWidth(const DMAnnotation& annotation) const;

private:
    COLORREF ChooseColor(const DMAnnotation& annotation) const;
    COLORREF ToShownColor(COLORREF color) const; // as the output has it
};
