#include "StudyDataModel/Images/DMVector3d.h"

#include "LumedraInfrastructure/Values/Numbers.h"

DMVector3d::DMVector3d(std::string_view decimals, int first)
    : x(ParseComponent(decimals, first)),
      y(ParseComponent(decimals, first + 1)),
      z(ParseComponent(decimals, first + 2)) {}

double DMVector3d::Dot(const DMVector3d& other) const {
    return x * other.x + y * other.y + z * other.z;
}

DMVector3d DMVector3d::Cross(const DMVector3d& other) const {
    return {y * other.z - other.y * z, other.x * z - x * other.z, other.y * x - y * other.x};
}

DMVector3d DMVector3d::operator+(const DMVector3d& other) const {
    return {x + other.x, y + other.y, z + other.z};
}

DMVector3d DMVector3d::operator-(const DMVector3d& other) const {
    return {x - other.x, y - other.y, z - other.z};
}

DMVector3d DMVector3d::operator*(double factor) const {
    return {x * factor, y * factor, z * factor};
}

double DMVector3d::ParseComponent(std::string_view decimals, int index) {
    for (; index > 0; --index) {
        const auto backslash = decimals.find('\\');
        if (backslash == decimals.npos)
            break;
        decimals.remove_prefix(backslash + 1);
    }
    return LeadingNumber(decimals);
}
