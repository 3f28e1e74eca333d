#pragma once

#include "PixelPipeline/Painters/PaintSettings.h"

#include <string>

class DMFixedTextAnnotation;
class DMTextAnnotation;

// Paints the texts over a picture: those at a point of the image, and those of the DICOM overlay, which have their
// place in the view.
class DMTextPainter {
public:
    explicit DMTextPainter(const PaintSettings& settings) : settings(settings) {}
    virtual ~DMTextPainter() = default;
    DMTextPainter(const DMTextPainter&) = delete;
    DMTextPainter& operator=(const DMTextPainter&) = delete;

    void DrawText(const DMTextAnnotation& annotation);

protected:
    virtual void DrawTextAnnotation(const DMTextAnnotation& annotation) = 0;
    virtual void DrawFixedText(const DMFixedTextAnnotation& annotation) = 0;

    std::string GetFixedText(const DMFixedTextAnnotation& annotation) const; // with the window as it is now

    const PaintSettings settings;
};
