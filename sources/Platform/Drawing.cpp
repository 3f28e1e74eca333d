#include "Platform/Drawing.h"

#include <QFontMetrics>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <numbers>

namespace platform {

namespace {

bool DrawsSinglePixels(const QPainter& painter) {
    return painter.pen().style() == Qt::SolidLine && painter.pen().widthF() <= 1 &&
           painter.transform().type() <= QTransform::TxTranslate;
}

// The pixels from a point up to, not including, another one.
void TraceLine(POINT from, POINT to, QList<QPoint>& pixels) {
    const std::int64_t width = std::int64_t{to.x} - from.x;
    const std::int64_t height = std::int64_t{to.y} - from.y;
    const std::int64_t steps = std::max(std::abs(width), std::abs(height));
    const auto part = [steps](std::int64_t length, std::int64_t step) {
        const std::int64_t doubled = 2 * length * step + (length < 0 ? -steps : steps);
        return static_cast<int>(doubled / (2 * steps));
    };
    for (std::int64_t step = 0; step < steps; ++step)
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

template <int bytes>
void CopyRow(const uchar* source, const std::vector<int>& offsets, uchar* target) {
    for (const int offset : offsets) {
        std::memcpy(target, source + offset, bytes);
        target += bytes;
    }
}

using RowCopier = void (*)(const uchar*, const std::vector<int>&, uchar*);

RowCopier GetRowCopier(int bytesPerPixel) {
    switch (bytesPerPixel) {
    case 1:
        return CopyRow<1>;
    case 2:
        return CopyRow<2>;
    case 3:
        return CopyRow<3>;
    default:
        return CopyRow<4>;
    }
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
        for (std::size_t i = 1; i < points.size(); ++i)
            TraceLine(points[i - 1], points[i], traced);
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
    if (!rect.IsEmpty())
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

QImage StretchNearest(const QImage& source, const RECT& part, SIZE size) {
    QImage result(size.cx, size.cy, source.format());
    result.setColorTable(source.colorTable());
    if (result.isNull() || part.IsEmpty())
        return result;

    const int bytesPerPixel = source.depth() / 8;
    std::vector<int> offsets(size.cx);
    for (int x = 0; x < size.cx; ++x)
        offsets[x] = static_cast<int>(part.left + std::int64_t{x} * part.Width() / size.cx) * bytesPerPixel;

    const RowCopier copyRow = GetRowCopier(bytesPerPixel);
    int previousRow = -1;
    for (int y = 0; y < size.cy; ++y) {
        const int row = static_cast<int>(part.top + std::int64_t{y} * part.Height() / size.cy);
        uchar* const target = result.scanLine(y);
        if (row == previousRow)
            std::memcpy(target, target - result.bytesPerLine(), static_cast<std::size_t>(size.cx) * bytesPerPixel);
        else
            copyRow(source.constScanLine(row), offsets, target);
        previousRow = row;
    }
    return result;
}

} // namespace platform
