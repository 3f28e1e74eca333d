#pragma once

#include "Platform/Drawing/Geometry.h"

#include <QLine>
#include <QRect>

#include <optional>
#include <span>
#include <vector>

// What a text needs for itself: in its last line less than the height of the letters' cells, but a space on both sides.
QRect FindRoom(const RECT& text, int lineHeight);

// Finds places for numbers and texts that have no room where they belong.
class LabelPlaces {
public:
    // Beside a point that is meant, and joined to it: nobody takes it for that of a neighbour.
    struct Place {
        RECT text;
        QLine joint;
    };

    explicit LabelPlaces(const RECT& view) : view(view) {}

    void AddLine(POINT start, POINT end);        // that has been measured
    bool Take(const RECT& text, int lineHeight); // if it is free and hides no line

    // The nearest to one of the points, but not at it: the joint has to be seen.
    std::optional<Place> TakeBeside(std::span<const POINT> points, SIZE text, int lineHeight);

private:
    std::vector<Place> GetPlacesAround(std::span<const POINT> points, SIZE text, int lineHeight) const; // nearest first
    bool IsFree(const QRect& room) const;
    bool IsUnmistakable(const Place& place, int lineHeight, int reach) const;

    const RECT view;
    std::vector<QRect> taken;
    std::vector<QLineF> lines; // and joints
    int searches = 0;
};
