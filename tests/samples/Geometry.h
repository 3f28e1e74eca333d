#pragma once

#include <algorithm>
#include <cmath>

namespace samples {

// In millimetres: x to the patient's left, y to the back, z to the head
struct Point {
    float x = 0;
    float y = 0;
    float z = 0;

    Point operator+(Point other) const { return {x + other.x, y + other.y, z + other.z}; }
    Point operator-(Point other) const { return {x - other.x, y - other.y, z - other.z}; }
    Point operator*(float factor) const { return {x * factor, y * factor, z * factor}; }
};

inline float Square(float value) {
    return value * value;
}

inline float Dot(Point a, Point b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

inline float Length(Point a) {
    return std::sqrt(Dot(a, a));
}

inline Point Between(Point a, Point b, float share) {
    return a + (b - a) * share;
}

// About how many millimetres inside; below 0 outside
inline float InsideEllipsoid(Point point, Point centre, Point radii) {
    const Point offset = point - centre;
    const float radius = Length({offset.x / radii.x, offset.y / radii.y, offset.z / radii.z});
    return (1 - radius) * std::min({radii.x, radii.y, radii.z});
}

// The same for a tube from `a` to `b` that narrows or widens
inline float InsideTube(Point point, Point a, float radiusA, Point b, float radiusB) {
    const Point along = b - a;
    const float share = std::clamp(Dot(point - a, along) / Dot(along, along), 0.0f, 1.0f);
    return radiusA + (radiusB - radiusA) * share - Length(point - Between(a, b, share));
}

} // namespace samples
