#pragma once

#include <string>

// A point or direction in the patient's coordinates, in millimetres.
class DMVector3d {
public:
    DMVector3d() = default;
    DMVector3d(double xValue, double yValue, double zValue) : x(xValue), y(yValue), z(zValue) {}
    explicit DMVector3d(const std::string& decimals); // "x\y\z"; missing components repeat the last one

    double Dot(const DMVector3d& other) const;
    DMVector3d Cross(const DMVector3d& other) const;
    DMVector3d operator+(const DMVector3d& other) const;
    DMVector3d operator-(const DMVector3d& other) const;
    DMVector3d operator*(double factor) const;
    DMVector3d ToLocalCoordinates(const DMVector3d& origin, const DMVector3d& axis1, const DMVector3d& axis2,
                                  const DMVector3d& axis3) const;
    void SetComponent(int index, double value);
    static double ParseComponent(const std::string& decimals, int index);

    double x = 0;
    double y = 0;
    double z = 0;
};
