#pragma once

#include "Platform/Drawing/ColorsAndFonts.h"
#include "Platform/Drawing/Geometry.h"

#include <QColor>
#include <QPen>
#include <QRect>

#include <span>
#include <string>

class QPainter;

// Painting by the rules that the program's coordinates are made for, which are not QPainter's: rectangles end before
// their right and bottom edge, lines before their last point. The painters draw without antialiasing.

namespace platform {

QColor ToQColor(COLORREF color);
COLORREF ToColorRef(const QColor& color);
COLORREF ToGray(COLORREF color);
QRect ToQRect(const RECT& rect);
RECT ToRect(const QRect& rect);

// All that the painter's device can show, in the painter's coordinates.
RECT GetVisibleRect(const QPainter& painter);

// A pen of width 0 is one pixel wide. Wide lines have round ends.
QPen MakePen(COLORREF color, int width = 0, Qt::PenStyle style = Qt::SolidLine);

void DrawLine(QPainter& painter, POINT from, POINT to);
void DrawPolyline(QPainter& painter, std::span<const POINT> points); // open: the last point is not joined to the first

// The outline lies inside the rectangle, and the painter's brush fills it.
void DrawRectangle(QPainter& painter, const RECT& rect);
void DrawEllipse(QPainter& painter, const RECT& rect);
// The part of the ellipse that leads counter-clockwise from the ray through start to the ray through end, both from the
// centre; the whole ellipse when they are the same.
void DrawArc(QPainter& painter, const RECT& rect, POINT start, POINT end);

void FillRect(QPainter& painter, const RECT& rect, COLORREF color);

struct TextFormat {
    Qt::Alignment alignment = Qt::AlignLeft | Qt::AlignTop;
    bool ellipsis = false;  // a text that is too wide ends in "..."
    bool wordBreak = false; // several lines; else line breaks count as blanks
};

// In the painter's font and pen colour, cut off at the rectangle. "&" stands for itself.
void DrawText(QPainter& painter, const std::string& text, const RECT& rect, const TextFormat& format = {});
// One line with its top left corner at the point, however long it is.
void DrawText(QPainter& painter, const std::string& text, POINT corner);

} // namespace platform
