#include "StudyDataModel/Annotations/DMVector2d.h"

#include <algorithm>
#include <cmath>
#include <numbers>

POINT DMVector2d::Round() const {
    return {static_cast<LONG>(std::lround(x)), static_cast<LONG>(std::lround(y))};
}

double DMVector2d::Length() const {
    return std::hypot(x, y);
}

void DMVector2d::Normalize() {
    if (const double length = Length(); length != 0)
        *this = Scaled(1 / length);
}

void DMVector2d::Rotate(double radians) {
    const double sine = std::sin(radians);
    const double cosine = std::cos(radians);
    *this = {cosine * x - sine * y, cosine * y + sine * x};
}

double DMVector2d::SignedAngle(const DMVector2d& other) const {
    const double lengths = Length() * other.Length();
    if (lengths == 0)
        return 0;
    const double angle = std::acos(std::clamp(Dot(other) / lengths, -1.0, 1.0));
    return other.y * x - other.x * y < 0 ? -angle : angle;
}

double DMVector2d::AngleTo(const DMVector2d& other) const {
    return std::abs(SignedAngle(other)) * 180 / std::numbers::pi;
}
