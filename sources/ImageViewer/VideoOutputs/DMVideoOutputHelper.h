#pragma once

#include "Platform/Drawing/ColorsAndFonts.h"
#include "Platform/Drawing/Geometry.h"

#include <span>
#include <string>

class QPainter;
struct PaintSettings;

namespace platform {
class Picture;
}

// What video outputs and views draw beside images. Places are pixels of the window.

// Black, where the image leaves the viewport free
void FillAroundImage(QPainter& device, const RECT& imageRect, const RECT& viewportRect);

// Inside the rectangle, along its edges
void DrawBorder(QPainter& device, const RECT& rect, COLORREF color, int width);
void DrawFrameRectangle(QPainter& device, const RECT& rect, COLORREF outerColor, COLORREF innerColor, int width);

void DrawRectangleOutline(QPainter& device, COLORREF color, const RECT& rect);
void DrawEllipseOutline(QPainter& device, COLORREF color, const RECT& rect);

// All overlays that the presentation state shows. In monochrome only those remain whose lines tell something.
void DrawOverlays(QPainter& device, const PaintSettings& settings);

void DrawIconAtPoints(QPainter& device, const platform::Picture& icon, std::span<const POINT> points);

// A message in place of an image
void DrawWindowText(QPainter& device, const RECT& window, const std::string& text, bool inGray);
