#pragma once

#include "PixelPipeline/Painters/DMTextPainter.h"

#include <QFont>

#include <functional>

class QPainter;

class DMGdiTextPainter : public DMTextPainter {
public:
    DMGdiTextPainter(QPainter& device, const PaintSettings& settings) : DMTextPainter(settings), device(device) {}

protected:
    void DrawTextAnnotation(const DMTextAnnotation& annotation) override;
    void DrawFixedText(const DMFixedTextAnnotation& annotation) override;

private:
    std::optional<QFont> MakeFont(const DMTextAnnotation& annotation) const; // none when it would have no height
    // Half a number would tell something else. What is too large begins inside.
    RECT MoveIntoView(const RECT& rect) const;
    // Where the text has been drawn, if it could be. Its size on the device decides about its place.
    std::optional<RECT> Draw(const std::string& text, const DMTextAnnotation& looks,
                             const std::function<RECT(SIZE)>& place);

    QPainter& device;
};
