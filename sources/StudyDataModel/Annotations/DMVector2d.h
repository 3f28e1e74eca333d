#pragma once

#include "Platform/Drawing/Geometry.h"

// A direction or point in the plane of an image.
class DMVector2d {
public:
    DMVector2d() = default;
    DMVector2d(double xValue, double yValue) : x(xValue), y(yValue) {}
    explicit DMVector2d(POINT point) : x(point.x), y(point.y) {}

    DMVector2d operator+(const DMVector2d& other) const { return {x + other.x, y + other.y}; }
    DMVector2d operator-(const DMVector2d& other) const { return {x - other.x, y - other.y}; }

    POINT Round() const; // to the nearest pixel
    double Length() const;
    void Normalize(); // a vector without length stays as it is
    DMVector2d Scaled(double factor) const { return {factor * x, factor * y}; }
    double Dot(const DMVector2d& other) const { return x * other.x + y * other.y; }
    DMVector2d Midpoint(const DMVector2d& other) const { return {(x + other.x) * 0.5, (y + other.y) * 0.5}; }
    void Rotate(double radians);
    double SignedAngle(const DMVector2d& other) const; // in radians, -pi to pi; 0 for a vector without length
    double AngleTo(const DMVector2d& other) const;     // in degrees, 0 to 180

    double x = 0;
    double y = 0;
};
