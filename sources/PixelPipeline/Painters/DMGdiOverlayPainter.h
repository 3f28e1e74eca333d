#pragma once

#include "PixelPipeline/Painters/DMGdiTextPainter.h"
#include "PixelPipeline/Painters/DMOverlayPainter.h"

class QPainter;

class DMGdiOverlayPainter : public DMOverlayPainter {
public:
    DMGdiOverlayPainter(QPainter& device, const PaintSettings& settings)
        : DMOverlayPainter(settings), device(device), textPainter(device, settings) {}

    void DrawLine(const DMLineAnnotation& line) override;
    void DrawCircle(const DMCircleAnnotation& circle) override;
    void DrawArc(const DMCircleAnnotation& circle, const DMVector2d& start, const DMVector2d& end) override;
    void DrawRectangle(const DMRectangleAnnotation& rectangle) override;
    void DrawParallel(const DMParallelAnnotation& lines) override;
    void DrawPolygons(std::span<const DMPolygonAnnotation* const> polygons) override;
    void DrawBestEllipse(const DMEllipseAnnotation& ellipse) override;
    void DrawText(const DMTextAnnotation& text) override { textPainter.DrawText(text); }
    void DrawNumber(const DMTextAnnotation& number, const DMLineAnnotation& line) override {
        textPainter.DrawNumber(number, line);
    }
    void DrawAngleBetweenLines(const DMAngleMeasurementAnnotation& angle) override {
        textPainter.DrawAngleBetweenLines(angle);
    }
    void DrawAdjustmentPoints(const DMAnnotation& annotation) override;

protected:
    void NoteOtherLine(const DMLineAnnotation& line) override { textPainter.NoteLine(line); }
    void FinishTexts() override { textPainter.DrawLabels(); }

private:
    void DrawShape(const DMAnnotation& looks, const std::function<void()>& draw);
    void DrawCross(POINT centre, int radius); // in pixels of a screen of 96 dpi
    RECT GetSquareAround(const DMCircleAnnotation& circle) const;

    QPainter& device;
    DMGdiTextPainter textPainter;
};
