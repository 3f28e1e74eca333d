#include "Platform/Drawing/Drawing.h"

#include <QFontMetrics>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace platform {

namespace {

bool DrawsSinglePixels(const QPainter& painter) {
    return painter.pen().style() == Qt::SolidLine && painter.pen().widthF() <= 1 &&
           painter.deviceTransform().type() <= QTransform::TxTranslate;
}

// Which of the steps from a coordinate to another one lead to places between the limits.
struct StepRange {
    std::int64_t first;
    std::int64_t end;
};

StepRange FindVisibleSteps(LONG from, LONG to, LONG lowest, LONG end) {
    const std::int64_t steps = std::abs(std::int64_t{to} - from);
    const std::int64_t before = from <= to ? std::int64_t{lowest} - from : std::int64_t{from} - (end - 1);
    const std::int64_t until = from <= to ? std::int64_t{end} - from : std::int64_t{from} - (lowest - 1);
    return {std::max<std::int64_t>(before, 0), std::min(until, steps)};
}

// The pixels from a point up to, not including, another one. Of long lines most may lie outside.
void TraceLine(POINT from, POINT to, const RECT& visible, QList<QPoint>& pixels) {
    const std::int64_t width = std::int64_t{to.x} - from.x;
    const std::int64_t height = std::int64_t{to.y} - from.y;
    const std::int64_t steps = std::max(std::abs(width), std::abs(height));
    const auto part = [steps](std::int64_t length, std::int64_t step) {
        const std::int64_t doubled = 2 * length * step + (length < 0 ? -steps : steps);
        return static_cast<int>(doubled / (2 * steps));
    };
    const auto [first, end] = std::abs(width) == steps ? FindVisibleSteps(from.x, to.x, visible.left, visible.right)
                                                       : FindVisibleSteps(from.y, to.y, visible.top, visible.bottom);
    for (std::int64_t step = first; step < end; ++step)
        pixels.append({from.x + part(width, step), from.y + part(height, step)});
}

// QPainter's outline lies on the edges that it is given, ours within them.
QRect InnerOutline(const RECT& rect) {
    return {rect.left, rect.top, rect.Width() - 1, rect.Height() - 1};
}

// In degrees, counter-clockwise from the right, as if the ellipse were a circle.
double AngleOf(POINT point, const RECT& rect) {
    const double x = (2.0 * point.x - rect.left - rect.right) / rect.Width();
    const double y = (2.0 * point.y - rect.top - rect.bottom) / rect.Height();
    return std::atan2(-y, x) * 180 / std::numbers::pi;
}

POINT PointAt(double angle, const RECT& rect) {
    const double radians = angle * std::numbers::pi / 180;
    return {static_cast<LONG>(std::lround((rect.left + double(rect.right) + rect.Width() * std::cos(radians)) / 2)),
            static_cast<LONG>(std::lround((rect.top + double(rect.bottom) - rect.Height() * std::sin(radians)) / 2))};
}

bool IsHuge(const RECT& rect, const RECT& visible) {
    return std::min(rect.Width(), rect.Height()) / 8 > std::max(visible.Width(), visible.Height());
}

// The part of a huge ellipse that may be seen. Qt would go along all of it, pixel by pixel.
std::vector<POINT> TraceVisibleArc(const RECT& rect, const RECT& visible) {
    constexpr int halfOfPoints = 64, margin = 2; // the last pixel is not drawn
    const double middle = AngleOf({(visible.left + visible.right) / 2, (visible.top + visible.bottom) / 2}, rect);
    double reach = 0;
    for (const LONG x : {visible.left - margin, visible.right + margin})
        for (const LONG y : {visible.top - margin, visible.bottom + margin})
            reach = std::max(reach, std::abs(std::remainder(AngleOf({x, y}, rect) - middle, 360)));
    std::vector<POINT> arc;
    for (int index = -halfOfPoints; index <= halfOfPoints; ++index)
        arc.push_back(PointAt(middle + reach * index / halfOfPoints, rect));
    return arc;
}

} // namespace

QColor ToQColor(COLORREF color) {
    return {static_cast<int>(color & 0xff), static_cast<int>(color >> 8 & 0xff), static_cast<int>(color >> 16 & 0xff)};
}

COLORREF ToColorRef(const QColor& color) {
    return RGB(color.red(), color.green(), color.blue());
}

COLORREF ToGray(COLORREF color) {
    const QColor parts = ToQColor(color);
    const int gray = (parts.red() * 30 + parts.green() * 59 + parts.blue() * 11) / 100;
    return RGB(gray, gray, gray);
}

QRect ToQRect(const RECT& rect) {
    return {rect.left, rect.top, rect.Width(), rect.Height()};
}

RECT ToRect(const QRect& rect) {
    return {rect.x(), rect.y(), rect.x() + rect.width(), rect.y() + rect.height()};
}

RECT GetVisibleRect(const QPainter& painter) {
    return ToRect(painter.transform().inverted().mapRect(painter.viewport()));
}

QPen MakePen(COLORREF color, int width, Qt::PenStyle style) {
    return {ToQColor(color), static_cast<qreal>(std::max(width, 1)), style, Qt::RoundCap, Qt::RoundJoin};
}

void DrawLine(QPainter& painter, POINT from, POINT to) {
    const POINT points[] = {from, to};
    DrawPolyline(painter, points);
}

void DrawPolyline(QPainter& painter, std::span<const POINT> points) {
    QList<QPoint> traced;
    if (DrawsSinglePixels(painter)) {
        const RECT visible = GetVisibleRect(painter);
        for (std::size_t i = 1; i < points.size(); ++i)
            TraceLine(points[i - 1], points[i], visible, traced);
        painter.drawPoints(traced.constData(), static_cast<int>(traced.size()));
        return;
    }
    for (const POINT point : points)
        traced.append({point.x, point.y});
    painter.drawPolyline(traced.constData(), static_cast<int>(traced.size()));
}

void DrawRectangle(QPainter& painter, const RECT& rect) {
    if (!rect.IsEmpty())
        painter.drawRect(InnerOutline(rect));
}

void DrawEllipse(QPainter& painter, const RECT& rect) {
    if (rect.IsEmpty())
        return;
    if (const RECT visible = GetVisibleRect(painter); IsHuge(rect, visible))
        DrawPolyline(painter, TraceVisibleArc(ToRect(InnerOutline(rect)), visible));
    else
        painter.drawEllipse(InnerOutline(rect));
}

void DrawArc(QPainter& painter, const RECT& rect, POINT start, POINT end) {
    if (rect.IsEmpty())
        return;
    const double first = AngleOf(start, rect);
    double span = AngleOf(end, rect) - first;
    if (span <= 0)
        span += 360;
    constexpr int unitsPerDegree = 16;
    painter.drawArc(InnerOutline(rect), static_cast<int>(std::lround(first * unitsPerDegree)),
                    static_cast<int>(std::lround(span * unitsPerDegree)));
}

void FillRect(QPainter& painter, const RECT& rect, COLORREF color) {
    painter.fillRect(ToQRect(rect), ToQColor(color));
}

void DrawText(QPainter& painter, const std::string& text, const RECT& rect, const TextFormat& format) {
    QString shown = QString::fromStdString(text);
    if (format.ellipsis)
        shown = painter.fontMetrics().elidedText(shown, Qt::ElideRight, rect.Width());
    const int lines = format.wordBreak ? Qt::TextWordWrap | Qt::TextExpandTabs : Qt::TextSingleLine;
    painter.drawText(ToQRect(rect), static_cast<int>(format.alignment) | lines, shown);
}

void DrawText(QPainter& painter, const std::string& text, POINT corner) {
    painter.drawText(corner.x, corner.y, 0, 0, Qt::TextSingleLine | Qt::TextDontClip, QString::fromStdString(text));
}

} // namespace platform
