#pragma once

#include "Platform/Drawing/Geometry.h"

// Real coordinates become whole ones by rounding, halves away from zero. A rectangle rounds each of its edges.
POINT PointFToPoint(PointF point);
PointF PointToPointF(POINT point);
RECT RectFToRect(const RectF& rectangle);
RectF RectToRectF(const RECT& rectangle);
