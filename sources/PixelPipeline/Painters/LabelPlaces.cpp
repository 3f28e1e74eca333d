#include "PixelPipeline/Painters/LabelPlaces.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>

namespace {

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

// On the four sides of a point, with it at the middle or at a corner
std::array<POINT, 12> GetCornersAround(POINT point, SIZE size, int distance) {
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

bool IsCentred(const RECT& text, QPoint point) {
    return std::abs(text.left + text.right - 2 * point.x()) <= 2 ||
           std::abs(text.top + text.bottom - 2 * point.y()) <= 2;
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

QRectF GetBounds(const QLineF& line) {
    return QRectF(line.p1(), line.p2()).normalized().adjusted(-1, -1, 1, 1);
}

const QLineF* FindSubject(const std::vector<QLineF>& lines, QPointF point) {
    const auto isPoint = [&](const QLineF& line) { return line.isNull() && line.p1() == point; };
    auto found = std::ranges::find_if(lines, isPoint);
    if (found == lines.end())
        found = std::ranges::find_if(lines, [&](const QLineF& line) { return IsOn(line, point); });
    return found == lines.end() ? nullptr : &*found;
}

// The axes of a lesion cross each other.
bool IsOfSameLesion(const QLineF& line, const QLineF* subject) {
    return subject && (line == *subject || Cross(line, *subject));
}

// Numbers belong below their lines, so one that is just below another line would be taken for that of it.
QRect GrowUpwards(const QRect& letters, int lineHeight) {
    return letters.adjusted(0, -lineHeight / 2, 0, 0);
}

} // namespace

QRect FindRoom(const RECT& text, int lineHeight) {
    const int space = lineHeight / 4;
    return {text.left - space, text.top, text.Width() + 2 * space, text.Height() - lineHeight + lineHeight * 15 / 16};
}

QRect FindDigits(const RECT& text, int lineHeight) {
    return FindRoom(text, lineHeight).adjusted(0, lineHeight / 8, 0, 0);
}

void LabelPlaces::AddSubject(POINT start, POINT end) {
    lines.emplace_back(ToQPoint(start), ToQPoint(end));
}

bool LabelPlaces::Take(const RECT& text, int lineHeight, POINT point) {
    const QRect letters = FindDigits(text, lineHeight);
    if (!IsFree(letters))
        return false;
    if (!HasTooManySubjects()) {
        const QLineF* const subject = FindSubject(lines, ToQPoint(point));
        const bool isText = subject && subject->isNull();  // it may lie on a line: somebody has put it there
        const int roomBelow = isText ? 0 : lineHeight / 2; // else it would seem to belong to the line there
        const QRect surroundings = GrowUpwards(letters, lineHeight).adjusted(0, 0, 0, roomBelow);
        const int space = lineHeight / 8; // the lines of its own lesion may come nearer
        const QRect inside = letters.adjusted(space, 0, -space, 0);
        for (const QLineF& line : lines)
            if ((!isText || line.isNull()) && Crosses(line, IsOfSameLesion(line, subject) ? inside : surroundings))
                return false;
    }
    taken.push_back(letters);
    return true;
}

std::optional<LabelPlaces::Place> LabelPlaces::TakeBeside(std::span<const POINT> points, SIZE text, int lineHeight) {
    constexpr int mostSearches = 500;
    if (++searches > mostSearches || HasTooManySubjects())
        return std::nullopt;
    const int nearest = std::max(lineHeight / 3, 1), farthest = 10 * lineHeight;
    std::optional<Place> best;
    double lowestCost = std::numeric_limits<double>::max();
    for (const POINT point : points) {
        const std::vector<Neighbour> neighbours = FindNeighbours(point, lineHeight);
        const QLineF* const subject = FindSubject(lines, ToQPoint(point));
        const bool isText = subject && subject->isNull();
        for (int distance = nearest; distance < std::min<double>(farthest, lowestCost);
             distance = std::max(distance + nearest, distance * 3 / 2))
            for (const POINT corner : GetCornersAround(point, text, distance)) {
                const POINT inside = MoveInto(view, corner, text);
                const RECT rect{inside.x, inside.y, inside.x + text.cx, inside.y + text.cy};
                if (!IsFree(FindDigits(rect, lineHeight)))
                    continue;
                const Place place{rect, {ToQPoint(point), FindNearest(rect, point)}};
                const double cost = distance + GetPenalty(place, lineHeight, neighbours, isText, lowestCost - distance);
                if (cost < lowestCost) {
                    best = place;
                    lowestCost = cost;
                }
            }
    }
    if (best) {
        taken.push_back(FindDigits(best->text, lineHeight));
        lines.emplace_back(best->joint);
    }
    return best;
}

std::vector<LabelPlaces::Neighbour> LabelPlaces::FindNeighbours(POINT point, int lineHeight) const {
    const QLineF* const subject = FindSubject(lines, ToQPoint(point));
    std::vector<Neighbour> neighbours;
    for (const QLineF& line : lines) {
        const bool isSubject = subject && line == *subject, isOfSameLesion = IsOfSameLesion(line, subject);
        const QLineF reach = isOfSameLesion ? line : Prolong(line, lineHeight);
        neighbours.push_back({line, Prolong(line, lineHeight / 8.0), reach, GetBounds(reach), isSubject});
    }
    return neighbours;
}

bool LabelPlaces::IsFree(const QRect& letters) const {
    return std::ranges::none_of(taken, [&](const QRect& other) { return other.intersects(letters); });
}

bool LabelPlaces::HasTooManySubjects() const {
    return lines.size() > 1000;
}

// As if it were so much farther away; what is too much in any case is not counted to its end
double LabelPlaces::GetPenalty(const Place& place, int lineHeight, const std::vector<Neighbour>& neighbours,
                               bool isText, double tooMuch) const {
    const double small = lineHeight, medium = 2 * small, large = 5 * small;
    // With its point at a corner it looks farther away.
    double penalty = IsCentred(place.text, place.joint.p1()) ? 0 : small;
    const int space = lineHeight / 4 + 1; // beside texts, where a joint may run
    for (const QRect& other : taken)
        if (Crosses(place.joint, other.adjusted(space, 0, -space, 0)))
            penalty += large;
    const QRectF letters = FindDigits(place.text, lineHeight);
    const QRectF surroundings = isText ? letters : GrowUpwards(letters.toRect(), lineHeight);
    const QRectF jointBounds = GetBounds(place.joint);
    for (const Neighbour& neighbour : neighbours) {
        if (penalty >= tooMuch)
            break;
        const bool isNear = neighbour.bounds.intersects(surroundings);
        const auto& [line, nearly, reach, bounds, isSubject] = neighbour;
        const bool touchesJoint = !isSubject && bounds.intersects(jointBounds) &&
                                  (Cross(nearly, place.joint) || IsOn(line, QLineF(place.joint).center()));
        if (touchesJoint || (isNear && Crosses(line, letters)))
            penalty += large;
        else if (isNear && Crosses(reach, surroundings) && !(reach == line))
            penalty += medium;
    }
    return penalty;
}
