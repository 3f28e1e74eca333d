#pragma once

#include "PixelPipeline/Painters/DMTextPainter.h"

#include <QFont>
#include <QRect>

#include <string>
#include <vector>

class QPainter;

class DMGdiTextPainter : public DMTextPainter {
public:
    DMGdiTextPainter(QPainter& device, const PaintSettings& settings)
        : DMTextPainter(settings), device(device), fixedTextArea(FindFixedTextArea()) {}

    // Those that have been told since the last time, all together: each stays where it belongs, if there is room, and
    // the others make way.
    void DrawLabels();

protected:
    void DrawTextAnnotation(const DMTextAnnotation& annotation) override;
    void DrawFixedText(const DMFixedTextAnnotation& annotation) override;

private:
    struct Lines {
        QFont font;
        std::vector<std::string> texts;
        int height = 0; // of one
        SIZE size{};    // of all
    };

    RECT GetView() const; // where texts may lie
    RECT FindFixedTextArea() const;
    // Half a number would tell something else. What is too large begins inside.
    RECT MoveIntoView(const RECT& rect) const;
    // The nearest: two numbers, one on the other, would read as a third, and one that is far from its line as that of
    // another.
    RECT FindFreePlace(const RECT& rect, int lineHeight, std::vector<QRect>& taken) const;
    // As many as the text needs: without its end it may tell the opposite.
    Lines BreakIntoLines(const std::string& whole, const DMTextAnnotation& looks, const RECT& picture,
                         int widest) const;
    void Draw(const Lines& lines, const DMTextAnnotation& looks, const RECT& rect);

    QPainter& device;
    const RECT fixedTextArea;                    // the picture or, where that is too small for them, more of the view
    std::vector<const DMTextAnnotation*> labels; // to be drawn
    std::vector<QRect> fixedTexts;               // that have been drawn
};
