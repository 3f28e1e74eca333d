#pragma once

#include <string_view>

// A point or direction in the patient's coordinates, in millimetres.
class DMVector3d {
public:
    DMVector3d() = default;
    DMVector3d(double xValue, double yValue, double zValue) : x(xValue), y(yValue), z(zValue) {}
    // Three of the numbers parted by backslashes, beginning with the given one.
    explicit DMVector3d(std::string_view decimals, int first = 0);

    double Dot(const DMVector3d& other) const;
    DMVector3d Cross(const DMVector3d& other) const;
    DMVector3d operator+(const DMVector3d& other) const;
    DMVector3d operator-(const DMVector3d& other) const;
    DMVector3d operator*(double factor) const;
    // The last number stands for those that are missing; what is no number is 0.
    static double ParseComponent(std::string_view decimals, int index);

    bool operator==(const DMVector3d&) const = default;

    double x = 0;
    double y = 0;
    double z = 0;
};
