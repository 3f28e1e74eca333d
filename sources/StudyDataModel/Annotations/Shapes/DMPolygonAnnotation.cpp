#include "StudyDataModel/Annotations/Shapes/DMPolygonAnnotation.h"

#include <algorithm>

bool DMPolygonAnnotation::HitTest(POINT point, int tolerance) const {
    const auto isNear = [&](POINT start, POINT end) { return IsNearSegment(start, end, point, tolerance); };
    return std::ranges::adjacent_find(points, isNear) != points.end();
}

void DMPolygonAnnotation::Move(int dx, int dy) {
    for (POINT& point : points)
        point = {point.x + dx, point.y + dy};
}

RECT DMPolygonAnnotation::GetBoundingRect() const {
    if (points.empty())
        return {};
    const auto [left, right] = std::ranges::minmax(points, {}, &POINT::x);
    const auto [top, bottom] = std::ranges::minmax(points, {}, &POINT::y);
    return {left.x, top.y, right.x, bottom.y};
}
