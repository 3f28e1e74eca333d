#include "StudyDataModel/Annotations/Shapes/EllipseFit.h"

#include "StudyDataModel/Images/DMVector3d.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

// A conic is u.x (x² + y²) + u.y (x² - y²) + u.z 2xy + 2dx + 2ey + f = 0. It is an ellipse when u.x² > u.y² + u.z². The
// fit minimizes the sum of the squares of the left side over all points while u.x² - u.y² - u.z² is 1.

namespace {

using Matrix = std::array<DMVector3d, 3>;

struct Conic {
    DMVector3d u;
    double d, e, f;
};

double Determinant(const Matrix& rows) {
    return rows[0].Dot(rows[1].Cross(rows[2]));
}

DMVector3d SquareTerms(const DMVector2d& point) {
    return {point.x * point.x + point.y * point.y, point.x * point.x - point.y * point.y, 2 * point.x * point.y};
}

// The direction u, of those that make an ellipse, for which u * squares * u is least.
DMVector3d FindLeastDirection(const Matrix& squares) {
    const auto shifted = [&](double multiplier) {
        return Matrix{squares[0] - DMVector3d(multiplier, 0, 0), squares[1] + DMVector3d(0, multiplier, 0),
                      squares[2] + DMVector3d(0, 0, multiplier)};
    };
    // The least value is the greatest multiplier at which the shifted matrix is singular; beyond, its determinant is
    // negative. A circle, which is u = (1, 0, 0), gives an upper limit.
    double low = 0;
    double high = squares[0].x;
    for (int step = 0; step < 64; ++step) {
        const double middle = (low + high) / 2;
        (Determinant(shifted(middle)) > 0 ? low : high) = middle;
    }
    const Matrix rows = shifted(high);
    const Matrix directions{rows[0].Cross(rows[1]), rows[1].Cross(rows[2]), rows[2].Cross(rows[0])};
    const DMVector3d u =
        *std::ranges::max_element(directions, {}, [](const DMVector3d& direction) { return direction.Dot(direction); });
    return u.x < 0 ? u * -1 : u;
}

// The points lie around the origin.
std::optional<Conic> FitConic(std::span<const DMVector2d> points) {
    double xx = 0, xy = 0, yy = 0;
    DMVector3d sum, sumX, sumY;
    for (const DMVector2d& point : points) {
        xx += point.x * point.x;
        xy += point.x * point.y;
        yy += point.y * point.y;
        sum = sum + SquareTerms(point);
        sumX = sumX + SquareTerms(point) * point.x;
        sumY = sumY + SquareTerms(point) * point.y;
    }
    const double spread = xx * yy - xy * xy;
    constexpr double leastSpread = 1e-9; // a hundredth of a pixel across a thousand
    if (!(spread > leastSpread * (xx + yy) * (xx + yy)))
        return std::nullopt;

    // Whatever u is, the linear terms cancel as much of the square terms as they can.
    const DMVector3d slopeX = (sumX * yy - sumY * xy) * (1 / spread);
    const DMVector3d slopeY = (sumY * xx - sumX * xy) * (1 / spread);
    const DMVector3d mean = sum * (1.0 / static_cast<double>(points.size()));
    Matrix squares;
    for (const DMVector2d& point : points) {
        const DMVector3d rest = SquareTerms(point) - mean - slopeX * point.x - slopeY * point.y;
        squares[0] = squares[0] + rest * rest.x;
        squares[1] = squares[1] + rest * rest.y;
        squares[2] = squares[2] + rest * rest.z;
    }
    const DMVector3d u = FindLeastDirection(squares);
    return Conic{u, -u.Dot(slopeX) / 2, -u.Dot(slopeY) / 2, -u.Dot(mean)};
}

std::optional<Ellipse> ToEllipse(const Conic& conic) {
    const auto& [u, d, e, f] = conic;
    if (!(u.x * u.x > u.y * u.y + u.z * u.z))
        return std::nullopt;
    // In the axes of the ellipse the conic is a x² + b y² + 2 linear.x x + 2 linear.y y + f = 0.
    const double angle = u.z == 0 ? 0 : -std::atan2(u.z, -u.y) / 2;
    const double turned = u.y * std::cos(2 * angle) + u.z * std::sin(2 * angle);
    const double a = u.x + turned;
    const double b = u.x - turned;
    DMVector2d linear(d, e);
    linear.Rotate(-angle);
    const double size = linear.x * linear.x / a + linear.y * linear.y / b - f;
    DMVector2d centre(-linear.x / a, -linear.y / b);
    centre.Rotate(angle);
    constexpr double greatestAxis = 10000; // times the extent of the points: an ellipse like a line
    if (!(size > 0 && std::sqrt(size / std::min(a, b)) < greatestAxis))
        return std::nullopt;
    return Ellipse{centre, std::sqrt(size / a), std::sqrt(size / b), angle};
}

} // namespace

std::optional<Ellipse> FitEllipse(std::span<const DMVector2d> points) {
    DMVector2d middle;
    for (const DMVector2d& point : points)
        middle = middle + point.Scaled(1.0 / static_cast<double>(points.size()));
    std::vector<DMVector2d> centred;
    double size = 0;
    for (const DMVector2d& point : points) {
        centred.push_back(point - middle);
        size = std::max(size, centred.back().Length());
    }
    if (size == 0)
        return std::nullopt;
    // Numbers around 1 keep the squares exact enough.
    for (DMVector2d& point : centred)
        point = point.Scaled(1 / size);

    const auto conic = FitConic(centred);
    auto ellipse = conic ? ToEllipse(*conic) : std::nullopt;
    if (ellipse)
        ellipse = Ellipse{middle + ellipse->centre.Scaled(size), size * ellipse->semiAxisA, size * ellipse->semiAxisB,
                          ellipse->angle};
    return ellipse;
}
