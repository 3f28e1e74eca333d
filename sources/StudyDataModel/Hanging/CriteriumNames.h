#pragma once

#include <string>
#include <string_view>
#include <vector>

enum class ImagePlane;

// How a criterium compares the value of an image with its own ones. Settings hold the numbers, editors list the names
// in this order.
enum class CriteriumOperator {
    None = 0,
    IsEqual = 1,
    NotEqual = 2,
    GreaterThan = 3,
    LessThan = 4,
    GreaterOrEqual = 5,
    LessOrEqual = 6,
    Contains = 7,
    ContainsNot = 8
};

std::string GetOperatorName(CriteriumOperator criteriumOperator); // empty for any other number
std::vector<std::string> GetOperatorNames();

// Words that stand for the date of a study among those being shown. Their codes count from 1: "MostRecent",
// "LeastRecent", "SecondMostRecent", "SecondLeastRecent" and so on to the fourth. Code 0 is no such word.
int GetRecencyCode(std::string_view text); // in any letter case
std::string GetRecencyName(int code);
std::vector<std::string> GetRecencyNames();

// What takes the place of such a word when there are not as many studies.
inline constexpr const char* invalidCriteriumValue = "INVALID";

// The values of the attribute ImagePlane.
std::string GetPlaneName(ImagePlane plane); // empty when unknown
std::vector<std::string> GetPlaneNames();
