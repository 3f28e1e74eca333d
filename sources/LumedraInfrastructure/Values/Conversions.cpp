#include "LumedraInfrastructure/Values/Conversions.h"

#include <cmath>

namespace {

LONG Round(float value) {
    return static_cast<LONG>(std::lround(value));
}

} // namespace

POINT PointFToPoint(PointF point) {
    return {Round(point.x), Round(point.y)};
}

PointF PointToPointF(POINT point) {
    return {static_cast<float>(point.x), static_cast<float>(point.y)};
}

RECT RectFToRect(const RectF& rectangle) {
    return {Round(rectangle.x), Round(rectangle.y), Round(rectangle.x + rectangle.width),
            Round(rectangle.y + rectangle.height)};
}

RectF RectToRectF(const RECT& rectangle) {
    return {static_cast<float>(rectangle.left), static_cast<float>(rectangle.top),
            static_cast<float>(rectangle.Width()), static_cast<float>(rectangle.Height())};
}
