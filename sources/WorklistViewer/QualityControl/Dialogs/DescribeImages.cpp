#include "WorklistViewer/QualityControl/Dialogs/DescribeImages.h"

#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"
#include "WorklistViewer/QualityControl/Actions/DMQCAction.h"

#include <algorithm>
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

// Viewports count them as images, and the user may have marked only one of them.
std::size_t CountFrames(const std::vector<DMDicomTreeElement*>& images) {
    std::size_t frames = 0;
    for (const auto* const image : images)
        frames += static_cast<std::size_t>(
            std::max(ParseNumber(image->GetAttributeValue(tag::NumberOfFrames).value_or("")).value_or(1), 1.0));
    return frames;
}

} // namespace

std::string DescribeImages(const std::vector<DMDicomTreeElement*>& images) {
    const std::size_t frames = CountFrames(images);
    return Count(images.size(), "image", "images") +
           (frames > images.size() ? " with " + std::to_string(frames) + " frames" : "") + " in " +
           Count(CountAncestors(images, level::Series), "series", "series") + " of " +
           Count(CountAncestors(images, level::Study), "study", "studies");
}
