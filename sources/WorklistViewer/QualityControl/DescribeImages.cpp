#include "WorklistViewer/QualityControl/DescribeImages.h"

#include "DicomDataModel/DMDicomTreeElement.h"

#include <set>

namespace {

std::string Count(std::size_t number, const std::string& one, const std::string& several) {
    return std::to_string(number) + " " + (number == 1 ? one : several);
}

std::size_t CountAncestors(const std::vector<DMDicomTreeElement*>& images, int level) {
    std::set<const DMDicomTreeElement*> ancestors;
    for (const auto* const image : images)
        ancestors.insert(image->GetAncestor(level));
    return ancestors.size();
}

} // namespace

std::string DescribeImages(const std::vector<DMDicomTreeElement*>& images) {
    return Count(images.size(), "image", "images") + " in " +
           Count(CountAncestors(images, level::Series), "series", "series") + " of " +
           Count(CountAncestors(images, level::Study), "study", "studies");
}
