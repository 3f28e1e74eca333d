#include "WorklistViewer/QualityControl/DescribeImages.h"

#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "WorklistViewer/QualityControl/DMQCAction.h"

#include <set>

namespace {

std::string Count(std::size_t number, const std::string& one, const std::string& several) {
    return std::to_string(number) + " " + (number == 1 ? one : several);
}

// Images of one series may come from different trees.
std::size_t CountAncestors(const std::vector<DMDicomTreeElement*>& images, int level) {
    std::set<std::string> ancestors;
    for (const auto* const image : images)
        ancestors.insert(GetStoredValue(*image, DMPACSMetaModel::GetUniqueKeyTag(level)));
    return ancestors.size();
}

} // namespace

std::string DescribeImages(const std::vector<DMDicomTreeElement*>& images) {
    return Count(images.size(), "image", "images") + " in " +
           Count(CountAncestors(images, level::Series), "series", "series") + " of " +
           Count(CountAncestors(images, level::Study), "study", "studies");
}
