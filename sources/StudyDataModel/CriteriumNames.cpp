#include "StudyDataModel/CriteriumNames.h"

#include "Platform/StringTable.h"
#include "Platform/TextCase.h"
#include "StudyDataModel/DMImage.h"

#include <array>
#include <span>

namespace {

// In the string table, in the order of their codes from 1.
constexpr unsigned operatorIds[] = {3008, 3012, 3007, 3010, 3006, 3009, 3005, 3011};
constexpr unsigned recencyIds[] = {3274, 3273, 3276, 3275, 3278, 3277, 3272, 3271};
constexpr unsigned planeIds[] = {3279, 3280, 3282};

std::vector<std::string> LoadNames(std::span<const unsigned> ids) {
    std::vector<std::string> names;
    std::ranges::transform(ids, std::back_inserter(names), platform::LoadString);
    return names;
}

std::string LoadName(std::span<const unsigned> ids, int code) {
    return code >= 1 && static_cast<std::size_t>(code) <= ids.size()
               ? platform::LoadString(ids[static_cast<std::size_t>(code - 1)])
               : std::string();
}

} // namespace

std::string GetOperatorName(CriteriumOperator criteriumOperator) {
    return LoadName(operatorIds, static_cast<int>(criteriumOperator));
}

std::vector<std::string> GetOperatorNames() {
    return LoadNames(operatorIds);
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
    return LoadName(recencyIds, code);
}

std::vector<std::string> GetRecencyNames() {
    return LoadNames(recencyIds);
}

std::string GetPlaneName(ImagePlane plane) {
    return LoadName(planeIds, static_cast<int>(plane));
}

std::vector<std::string> GetPlaneNames() {
    return LoadNames(planeIds);
}
