#include "PixelPipeline/Painters/DMGdiOverlayPainter.h"

#include "Platform/Drawing/Drawing.h"
#include "StudyDataModel/Annotations/Shapes/DMCircleAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMEllipseAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMLineAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMParallelAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMPolygonAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMRectangleAnnotation.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <QPainter>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

RECT GetSquare(POINT centre, int radius) {
    return {centre.x - radius, centre.y - radius, centre.x + radius, centre.y + radius};
}

constexpr int circleMarkRadius = 10, ellipseMarkRadius = 5;

// The point of the ellipse at an angle, as seen from its own first axis
DMVector2d GetPoint(const DMEllipseAnnotation& ellipse, double radians) {
    DMVector2d point(ellipse.GetSemiAxisA() * std::cos(radians), ellipse.GetSemiAxisB() * std::sin(radians));
    point.Rotate(ellipse.GetAngle());
    return DMVector2d(ellipse.GetCentre()) + point;
}

} // namespace

void DMGdiOverlayPainter::DrawCross(POINT centre, int radius) {
    const int length = settings.Scale(radius);
    platform::DrawLine(device, {centre.x - length, centre.y}, {centre.x + length, centre.y});
    platform::DrawLine(device, {centre.x, centre.y - length}, {centre.x, centre.y + length});
}

RECT DMGdiOverlayPainter::GetSquareAround(const DMCircleAnnotation& circle) const {
    constexpr double largest = 1e8;
    const int radius = static_cast<int>(std::min(settings.state.GetZoomFactor() * circle.GetRadius() + 0.5, largest));
    return GetSquare(settings.ImageToDevice(circle, circle.GetCentre()), radius);
}

void DMGdiOverlayPainter::DrawShape(const DMAnnotation& looks, const std::function<void()>& draw) {
    device.setBrush(Qt::NoBrush);
    DrawWithOutline(device, settings.GetColor(looks), settings.GetOutline(looks), draw, settings.GetPenWidth(looks));
}

void DMGdiOverlayPainter::DrawLine(const DMLineAnnotation& line) {
    const POINT start = settings.ImageToDevice(line, line.GetStart()),
                end = settings.ImageToDevice(line, line.GetEnd());
    DrawShape(line, [&] { platform::DrawLine(device, start, end); });
}

void DMGdiOverlayPainter::DrawCircle(const DMCircleAnnotation& circle) {
    const RECT square = GetSquareAround(circle);
    DrawShape(circle, [&] {
        platform::DrawEllipse(device, square);
        if (circle.HasCentreMark())
            DrawCross(settings.ImageToDevice(circle, circle.GetCentre()), circleMarkRadius);
    });
}

void DMGdiOverlayPainter::DrawArc(const DMCircleAnnotation& circle, const DMVector2d& start, const DMVector2d& end) {
    const RECT square = GetSquareAround(circle);
    POINT first = settings.ImageToDevice(circle, start), last = settings.ImageToDevice(circle, end);
    if (settings.state.IsMirrored())
        std::swap(first, last);
    DrawShape(circle, [&] {
        DrawCross(settings.ImageToDevice(circle, circle.GetCentre()), circleMarkRadius);
        platform::DrawArc(device, square, first, last);
        if (first == last)
            return;
        const QPen solidPen = device.pen();
        QPen dashedPen = solidPen;
        dashedPen.setStyle(Qt::DashLine);
        device.setPen(dashedPen);
        platform::DrawArc(device, square, last, first);
        device.setPen(solidPen);
    });
}

void DMGdiOverlayPainter::DrawRectangle(const DMRectangleAnnotation& rectangle) {
    const RECT rect = rectangle.GetBoundingRect();
    const POINT corner = settings.ImageToDevice(rectangle, POINT{rect.left, rect.top});
    const POINT opposite = settings.ImageToDevice(rectangle, POINT{rect.right, rect.bottom});
    const RECT shown = DMAnnotation::Normalize({corner.x, corner.y, opposite.x, opposite.y});
    DrawShape(rectangle, [&] { platform::DrawRectangle(device, shown); });
}

void DMGdiOverlayPainter::DrawParallel(const DMParallelAnnotation& lines) {
    const auto drawLine = [&](POINT start, POINT end) {
        platform::DrawLine(device, settings.ImageToDevice(lines, start), settings.ImageToDevice(lines, end));
    };
    DrawShape(lines, [&] {
        drawLine(lines.GetFirstLineStart(), lines.GetFirstLineEnd());
        drawLine(lines.GetSecondLineStart(), lines.GetSecondLineEnd());
    });
}

void DMGdiOverlayPainter::DrawPolygons(std::span<const DMPolygonAnnotation* const> polygons) {
    if (polygons.empty())
        return;
    std::vector<std::vector<POINT>> chains;
    for (const DMPolygonAnnotation* polygon : polygons) {
        auto& chain = chains.emplace_back();
        for (const POINT point : polygon->GetPoints())
            chain.push_back(settings.ImageToDevice(*polygon, point));
    }
    DrawShape(*polygons.front(), [&] {
        for (const auto& chain : chains)
            platform::DrawPolyline(device, chain);
    });
}

void DMGdiOverlayPainter::DrawBestEllipse(const DMEllipseAnnotation& ellipse) {
    const auto getPoint = [&](int degrees) {
        return settings.ImageToDevice(ellipse, GetPoint(ellipse, degrees * std::numbers::pi / 180));
    };
    std::vector<POINT> outline;
    for (int degrees = 0; degrees <= 360; degrees += 2)
        outline.push_back(getPoint(degrees % 360));
    DrawShape(ellipse, [&] {
        platform::DrawPolyline(device, outline);
        platform::DrawLine(device, getPoint(0), getPoint(180));
        platform::DrawLine(device, getPoint(90), getPoint(270));
        if (ellipse.HasCentreMark())
            DrawCross(settings.ImageToDevice(ellipse, ellipse.GetCentre()), ellipseMarkRadius);
    });
}

void DMGdiOverlayPainter::DrawAdjustmentPoints(const DMAnnotation& annotation) {
    const int width = settings.GetPenWidth(annotation);
    device.setBrush(Qt::NoBrush);
    for (const POINT point : annotation.GetAdjustmentPoints()) {
        const POINT centre = settings.ImageToDevice(annotation, point);
        device.setPen(platform::MakePen(settings.GetOutlineColor(annotation), width));
        platform::DrawEllipse(device, GetSquare(centre, settings.Scale(4)));
        device.setPen(platform::MakePen(settings.GetColor(annotation), width));
        platform::DrawEllipse(device, GetSquare(centre, settings.Scale(3)));
    }
}
