#include "PixelPipeline/Painters/LabelPlaces.h"

#include <algorithm>
#include <array>

namespace {

constexpr int sides = 12, centredSides = 4;

QPoint ToQPoint(POINT point) {
    return {point.x, point.y};
}

bool Cross(const QLineF& first, const QLineF& second) {
    return first.intersects(second, nullptr) == QLineF::BoundedIntersection;
}

bool IsOn(const QLineF& line, const QPointF& point) {
    constexpr double tolerance = 1.5; // the middle of a line is rounded
    return QLineF(line.p1(), point).length() + QLineF(point, line.p2()).length() < line.length() + tolerance;
}

bool Crosses(const QLineF& line, const QRectF& room) {
    return room.contains(line.p1()) || room.contains(line.p2()) || Cross(line, {room.topLeft(), room.bottomRight()}) ||
           Cross(line, {room.topRight(), room.bottomLeft()});
}

POINT MoveInto(const RECT& view, POINT corner, SIZE size) {
    return {std::max(std::min(corner.x, view.right - size.cx), view.left),
            std::max(std::min(corner.y, view.bottom - size.cy), view.top)};
}

// On the four sides of a point, first with it at the middle, then at a corner
std::array<POINT, sides> GetCornersAround(POINT point, SIZE size, int distance) {
    const int left = point.x - distance - size.cx, right = point.x + distance;
    const int above = point.y - distance - size.cy, below = point.y + distance;
    const int centredX = point.x - size.cx / 2, centredY = point.y - size.cy / 2;
    const int endingX = point.x - size.cx, endingY = point.y - size.cy;
    return {{{right, centredY},
             {left, centredY},
             {centredX, below},
             {centredX, above},
             {right, point.y},
             {left, point.y},
             {point.x, below},
             {endingX, below},
             {right, endingY},
             {left, endingY},
             {point.x, above},
             {endingX, above}}};
}

QLineF Prolong(const QLineF& line, double distance) {
    if (line.isNull())
        return line;
    const QPointF step = (line.p2() - line.p1()) * distance / line.length();
    return {line.p1() - step, line.p2() + step};
}

QPoint FindNearest(const RECT& text, POINT point) {
    return {std::clamp(point.x, text.left, text.right), std::clamp(point.y, text.top, text.bottom)};
}

// Which do not fill the upper part of their cells.
QRect FindDigits(const RECT& text, int lineHeight) {
    return FindRoom(text, lineHeight).adjusted(0, lineHeight / 8, 0, 0);
}

} // namespace

QRect FindRoom(const RECT& text, int lineHeight) {
    const int space = lineHeight / 4;
    return {text.left - space, text.top, text.Width() + 2 * space, text.Height() - lineHeight + lineHeight * 15 / 16};
}

void LabelPlaces::AddLine(POINT start, POINT end) {
    lines.emplace_back(ToQPoint(start), ToQPoint(end));
}

bool LabelPlaces::Take(const RECT& text, int lineHeight) {
    const QRect room = FindDigits(text, lineHeight);
    const auto isHidden = [&](const QLineF& line) {
        return room.contains(line.p1().toPoint()) && room.contains(line.p2().toPoint());
    };
    const bool isFree = IsFree(room) && std::ranges::none_of(lines, isHidden);
    if (isFree)
        taken.push_back(room);
    return isFree;
}

std::optional<LabelPlaces::Place> LabelPlaces::TakeBeside(std::span<const POINT> points, SIZE text, int lineHeight) {
    constexpr int mostSearches = 500; // nobody can read more
    if (++searches > mostSearches)
        return std::nullopt;
    std::vector<Place> places = GetPlacesAround(points, text, lineHeight);
    std::erase_if(places, [&](const Place& place) { return !IsFree(FindDigits(place.text, lineHeight)); });
    if (places.empty())
        return std::nullopt;
    auto best = places.end();
    for (int reach = lineHeight / 3; reach > 0 && best == places.end(); reach /= 2)
        best =
            std::ranges::find_if(places, [&](const Place& place) { return IsUnmistakable(place, lineHeight, reach); });
    if (best == places.end())
        best = places.begin();
    taken.push_back(FindDigits(best->text, lineHeight));
    lines.emplace_back(best->joint);
    return *best;
}

std::vector<LabelPlaces::Place> LabelPlaces::GetPlacesAround(std::span<const POINT> points, SIZE text,
                                                             int lineHeight) const {
    const int nearest = std::max(lineHeight / 3, 1), farthest = 10 * lineHeight;
    std::vector<Place> places;
    for (int distance = nearest; distance < farthest; distance = std::max(distance + nearest, distance * 3 / 2))
        for (int side = 0; side < sides; ++side) {
            // With its point at a corner it looks farther away.
            const int gap = side < centredSides ? distance : distance - lineHeight / 2;
            if (gap < nearest)
                continue;
            for (const POINT point : points) {
                const POINT corner = MoveInto(view, GetCornersAround(point, text, gap)[side], text);
                const RECT rect{corner.x, corner.y, corner.x + text.cx, corner.y + text.cy};
                places.push_back({rect, {ToQPoint(point), FindNearest(rect, point)}});
            }
        }
    return places;
}

bool LabelPlaces::IsFree(const QRect& room) const {
    return std::ranges::none_of(taken, [&](const QRect& other) { return other.intersects(room); });
}

// Its joint is seen and touches no other line. The text covers none, nor does it lie within reach of a neighbour's end,
// in the direction of that.
bool LabelPlaces::IsUnmistakable(const Place& place, int lineHeight, int reach) const {
    const QLineF joint = place.joint;
    const QRectF letters = FindDigits(place.text, lineHeight);
    const auto beginsAt = [&](const QLineF& line) { return IsOn(line, joint.p1()); };
    const auto own = std::ranges::find_if(lines, beginsAt);
    const auto isInTheWay = [&](const QLineF& line) {
        if (own != lines.end() && line == *own)
            return Crosses(line, letters);
        const bool isOtherAxis = own != lines.end() && Cross(line, *own); // of the same lesion
        return Cross(line, joint) || Crosses(isOtherAxis ? line : Prolong(line, reach), letters);
    };
    const int space = lineHeight / 4 + 1; // beside texts, where a joint may run
    return std::ranges::count_if(lines, beginsAt) <= 1 && std::ranges::none_of(lines, isInTheWay) &&
           std::ranges::none_of(
               taken, [&](const QRect& other) { return Crosses(joint, other.adjusted(space, 0, -space, 0)); });
}
