#include "StudyDataModel/Images/PatientOrientation.h"

#include "DicomDataModel/DataSets/DicomStrings.h"

#include <cmath>

std::string MakePatientOrientation(PointF left, PointF feet) {
    if (std::abs(left.x) > std::abs(left.y))
        return std::string(left.x > 0 ? "L" : "R") + (feet.y > 0 ? "\\F" : "\\H");
    return std::string(feet.x > 0 ? "F" : "H") + (left.y > 0 ? "\\L" : "\\R");
}

bool AreSidesExchanged(const std::string& orientation, const std::string& other) {
    auto directions = SplitString(orientation, '\\'), otherDirections = SplitString(other, '\\');
    directions.resize(2);
    otherDirections.resize(2);
    const auto areOpposite = [&](std::size_t index) {
        const std::string both{directions[index][0], otherDirections[index][0]};
        return both == "LR" || both == "RL";
    };
    return areOpposite(0) || areOpposite(1);
}
