#include "WorklistViewer/QualityControl/Actions/LaterImages.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionEdit.h"

#include <algorithm>

LaterImages::LaterImages(const DMQCAction& action)
    : archive(action.GetArchiveLocation()),
      key(action.GetLevel() == level::Series ? tag::SeriesInstanceUID : tag::StudyInstanceUID) {
    if (action.GetLevel() == level::Image || !action.MovesImages())
        return;
    for (const auto* const image : action.GetSources()) {
        studies.insert(GetStoredValue(*image, tag::StudyInstanceUID));
        elements.insert(GetStoredValue(*image, key));
        knownImages.insert(GetStoredValue(*image, tag::SOPInstanceUID));
    }
}

std::size_t LaterImages::Count() const {
    std::size_t count = 0;
    for (const auto& study : studies) {
        DMDicomTreeElement found(level::WorkList);
        DMQCActionEdit::FlatQueryAndWait(found, {tag::SOPInstanceUID, key}, archive,
                                         DMSearchFilter("", {DMDicomAttribute(tag::StudyInstanceUID, study),
                                                             DMDicomAttribute(tag::QueryRetrieveLevel, "IMAGE")}));
        count += static_cast<std::size_t>(std::ranges::count_if(found.GetChildren(), [&](const auto& image) {
            return elements.contains(GetStoredValue(*image, key)) &&
                   !knownImages.contains(GetStoredValue(*image, tag::SOPInstanceUID));
        }));
    }
    return count;
}
