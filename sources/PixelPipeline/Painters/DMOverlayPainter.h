#pragma once

#include "PixelPipeline/Painters/PaintSettings.h"

#include <span>
#include <vector>

class DMAngleMeasurementAnnotation;
class DMCircleAnnotation;
class DMEllipseAnnotation;
class DMLineAnnotation;
class DMOverlay;
class DMParallelAnnotation;
class DMPolygonAnnotation;
class DMRectangleAnnotation;
class DMTextAnnotation;
class DMVector2d;

// Paints overlays: knows of which shapes and texts each annotation consists. The derived class draws these.
class DMOverlayPainter {
public:
    explicit DMOverlayPainter(const PaintSettings& settings) : settings(settings) {}
    virtual ~DMOverlayPainter() = default;
    DMOverlayPainter(const DMOverlayPainter&) = delete;
    DMOverlayPainter& operator=(const DMOverlayPainter&) = delete;

    void PaintOverlays(const std::vector<const DMOverlay*>& overlays);
    void PaintAnnotation(const DMAnnotation& annotation); // with its handles, while the mouse is at it

    virtual void DrawLine(const DMLineAnnotation& line) = 0;
    void DrawOtherLine(const DMLineAnnotation& line); // whose length is not told, and which no number must seem to tell
    virtual void DrawCircle(const DMCircleAnnotation& circle) = 0;
    // Solid counter-clockwise from start to end, which are pixels of the image. The rest of the circle is dashed.
    virtual void DrawArc(const DMCircleAnnotation& circle, const DMVector2d& start, const DMVector2d& end) = 0;
    virtual void DrawRectangle(const DMRectangleAnnotation& rectangle) = 0;
    virtual void DrawParallel(const DMParallelAnnotation& lines) = 0; // or perpendicular
    // All in the looks of the first. The outline of one does not cover the lines of another.
    virtual void DrawPolygons(std::span<const DMPolygonAnnotation* const> polygons) = 0;
    virtual void DrawBestEllipse(const DMEllipseAnnotation& ellipse) = 0;
    virtual void DrawText(const DMTextAnnotation& text) = 0;
    virtual void DrawNumber(const DMTextAnnotation& number, const DMLineAnnotation& line) = 0; // that it measures
    virtual void DrawAngleBetweenLines(const DMAngleMeasurementAnnotation& angle) = 0;         // its number alone
    virtual void DrawAdjustmentPoints(const DMAnnotation& annotation) = 0;

protected:
    virtual void NoteOtherLine(const DMLineAnnotation&) {}
    virtual void FinishTexts() {} // when all of them are known that are painted together

    const PaintSettings settings;

private:
    void PaintParts(const DMAnnotation& annotation);
};
