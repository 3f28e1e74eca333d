#include "StudyDataModel/Hanging/CriteriumNames.h"

#include "Platform/Texts/TextCase.h"
#include "StudyDataModel/Images/DMImage.h"

#include <array>
#include <span>

namespace {

// As stored hanging protocols hold them, in the order of their codes from 1.
constexpr std::string_view operatorNames[] = {"IsEqual",        "NotEqual",    "GreaterThan", "LessThan",
                                              "GreaterOrEqual", "LessOrEqual", "Contains",    "Contains not"};
constexpr std::string_view recencyNames[] = {"MostRecent",        "LeastRecent",      "SecondMostRecent",
                                             "SecondLeastRecent", "ThirdMostRecent",  "ThirdLeastRecent",
                                             "FourthMostRecent",  "FourthLeastRecent"};
constexpr std::string_view planeNames[] = {"AXIAL", "CORONAL", "SAGITTAL"};

using Names = std::span<const std::string_view>;

std::string GetName(Names names, int code) {
    return code >= 1 && static_cast<std::size_t>(code) <= names.size()
               ? std::string(names[static_cast<std::size_t>(code - 1)])
               : "";
}

std::vector<std::string> GetNames(Names names) {
    return {names.begin(), names.end()};
}

} // namespace

std::string GetOperatorName(CriteriumOperator criteriumOperator) {
    return GetName(operatorNames, static_cast<int>(criteriumOperator));
}

std::vector<std::string> GetOperatorNames() {
    return GetNames(operatorNames);
}

int GetRecencyCode(std::string_view text) {
    static const auto names = [] {
        auto list = GetRecencyNames();
        std::ranges::transform(list, list.begin(), platform::ToLower);
        return list;
    }();
    const auto found = std::ranges::find(names, platform::ToLower(text));
    return found == names.end() ? 0 : static_cast<int>(found - names.begin()) + 1;
}

std::string GetRecencyName(int code) {
    return GetName(recencyNames, code);
}

std::vector<std::string> GetRecencyNames() {
    return GetNames(recencyNames);
}

std::string GetPlaneName(ImagePlane plane) {
    return GetName(planeNames, static_cast<int>(plane));
}

std::vector<std::string> GetPlaneNames() {
    return GetNames(planeNames);
}
