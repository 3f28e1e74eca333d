#pragma once

#include "PixelPipeline/Painters/DMTextPainter.h"

#include <QFont>
#include <QRect>

#include <string>
#include <vector>

class DMAngleMeasurementAnnotation;
class DMLineAnnotation;
class QLine;
class QPainter;

class DMGdiTextPainter : public DMTextPainter {
public:
    DMGdiTextPainter(QPainter& device, const PaintSettings& settings)
        : DMTextPainter(settings), device(device), fixedTextArea(FindFixedTextArea()) {}

    void DrawNumber(const DMTextAnnotation& number, const DMLineAnnotation& line); // that it measures
    // One that reaches around others stands beside an end of its lines: between them are the numbers of the others.
    void DrawAngleBetweenLines(const DMAngleMeasurementAnnotation& angle);
    void NoteLine(const DMLineAnnotation& line); // that has no number
    // Those that have been told since the last time, all together: each stays where it belongs, if there is room. The
    // others stand beside it, joined to it by a dotted line: two numbers, one on the other, would read as a third.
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
    // As many as the text needs: without its end it may tell the opposite.
    Lines BreakIntoLines(const std::string& whole, const DMTextAnnotation& looks, const RECT& picture,
                         int widest) const;
    void Draw(const Lines& lines, const DMTextAnnotation& looks, const RECT& rect);
    void DrawJoint(const QLine& joint, const DMTextAnnotation& looks);

    struct Label {
        const DMTextAnnotation* text;
        const DMLineAnnotation* line; // null unless it is a line's
        const DMAngleMeasurementAnnotation* angle = nullptr;
    };
    static bool IsAroundOthers(const DMAngleMeasurementAnnotation& angle, const std::vector<Label>& labels);

    QPainter& device;
    const RECT fixedTextArea;  // the picture or, where that is too small for them, more of the view
    std::vector<Label> labels; // to be drawn
    std::vector<const DMLineAnnotation*> linesWithoutNumber;
    std::vector<QRect> fixedTexts; // that have been drawn
};
