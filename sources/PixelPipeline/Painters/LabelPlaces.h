#pragma once

#include "Platform/Drawing/Geometry.h"

#include <QLine>
#include <QRect>

#include <optional>
#include <span>
#include <vector>

// What a text needs for itself: in its last line less than the height of the letters' cells, but a space on both sides.
QRect FindRoom(const RECT& text, int lineHeight);
QRect FindDigits(const RECT& text, int lineHeight); // which do not fill the upper part of their cells

// Finds places for numbers and texts, so that nobody takes one for that of a neighbour.
class LabelPlaces {
public:
    // Beside the point that is meant, and joined to it
    struct Place {
        RECT text;
        QLine joint;
    };

    explicit LabelPlaces(const RECT& view, std::vector<QRect> taken) : view(view), taken(std::move(taken)) {}

    // What numbers and texts are about: a line that has been measured, or a point.
    void AddSubject(POINT start, POINT end);

    // Where it belongs, at a point of its subject, if it covers nothing else there.
    bool Take(const RECT& text, int lineHeight, POINT point);

    // Near one of these points, but not at it: the joint has to be seen.
    std::optional<Place> TakeBeside(std::span<const POINT> points, SIZE text, int lineHeight);

private:
    // A subject or joint, as one of its neighbours sees it
    struct Neighbour {
        QLineF line;
        QLineF nearly; // a bit longer, so that nothing seems to touch it
        QLineF reach;  // where a text would seem to stand at its end
        QRectF bounds;
        bool isSubject; // of the text
    };

    bool IsFree(const QRect& letters) const;
    bool HasTooManySubjects() const; // for anybody to read
    std::vector<Neighbour> FindNeighbours(POINT point, int lineHeight) const;
    double GetPenalty(const Place& place, int lineHeight, const std::vector<Neighbour>& neighbours, bool isText,
                      double tooMuch) const;

    const RECT view;
    std::vector<QRect> taken;
    std::vector<QLineF> lines; // subjects and joints
    int searches = 0;
};
