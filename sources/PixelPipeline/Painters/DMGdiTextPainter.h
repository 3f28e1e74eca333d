#pragma once

#include "PixelPipeline/Painters/DMTextPainter.h"

#include <QRect>

#include <functional>
#include <vector>

class QPainter;

class DMGdiTextPainter : public DMTextPainter {
public:
    DMGdiTextPainter(QPainter& device, const PaintSettings& settings)
        : DMTextPainter(settings), device(device), fixedTextArea(FindFixedTextArea()) {}

protected:
    void DrawTextAnnotation(const DMTextAnnotation& annotation) override;
    void DrawFixedText(const DMFixedTextAnnotation& annotation) override;

private:
    using Place = std::function<RECT(SIZE text, int lineHeight)>;

    RECT GetView() const; // where texts may lie
    RECT FindFixedTextArea() const;
    // Half a number would tell something else. What is too large begins inside.
    RECT MoveIntoView(const RECT& rect) const;
    // Beside the labels that it would cover, in the order of what they belong to: two numbers, one on the other, would
    // read as a third.
    RECT PlaceLabel(const RECT& rect, int lineHeight);
    // Returns where the text has been drawn, if there is one. It gets as many lines as it needs: without its end it may
    // tell the opposite. Its size on the device decides about its place.
    std::optional<RECT> Draw(const std::string& whole, const DMTextAnnotation& looks, const RECT& picture,
                             int widestLine, const Place& place);

    QPainter& device;
    const RECT fixedTextArea;              // the picture or, where that is too small for them, more of the view
    std::vector<QRect> labels, fixedTexts; // that have been painted
};
