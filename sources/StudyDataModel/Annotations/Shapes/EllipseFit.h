#pragma once

#include "StudyDataModel/Annotations/DMVector2d.h"

#include <optional>
#include <span>

struct Ellipse {
    DMVector2d centre;
    double semiAxisA; // along the ellipse's own x axis
    double semiAxisB;
    double angle; // of its x axis, in radians
};

// The ellipse that fits the points best in the sense of direct least squares (Fitzgibbon, Pilu and Fisher). There is
// none when they lie on a line.
std::optional<Ellipse> FitEllipse(std::span<const DMVector2d> points);
