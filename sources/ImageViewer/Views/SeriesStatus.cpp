#include "ImageViewer/Views/SeriesStatus.h"

#include "DicomDataModel/DicomFormat.h"
#include "DicomDataModel/DicomTags.h"
#include "LumedraDataModel/DMDisplaySetManager.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/IsLoadingImages.h"
#include "LumedraDataModel/RecentStudies.h"
#include "StudyDataModel/DMImage.h"
#include "StudyDataModel/DMWorkList.h"

namespace {

std::string FindPriorDate(const DMDicomTreeElement& series, const DMWorkList& workList) {
    const auto getDate = [](const DMDicomTreeElement& element) {
        return element.GetAttributeValue(tag::StudyDate, Relatives::Ancestors).value_or("");
    };
    auto studies = workList.GetSelectedStudies();
    SortNewestFirst(studies);
    const std::string date = getDate(series);
    return date.empty() || studies.empty() || getDate(*studies.front()) == date ? "" : FormatDicomDate(date);
}

} // namespace

SeriesStatus::SeriesStatus(const DMDicomTreeElement& series, DMLumedraDoc& document)
    : priorDate(FindPriorDate(series, document.GetWorkList())), isLoading(IsLoadingImages(document)) {
    for (const auto* element : series.GetSelectedChildren()) {
        const auto* const image = dynamic_cast<const DMImage*>(element);
        if (!image || image->IsLoaded())
            continue;
        ++missingImages;
        if (!isLoading && missingReason.empty())
            missingReason = image->GetInvalidReason();
    }
    if (document.AreImagesShown())
        unseenImages = document.GetDisplaySets().CountUnseenRadiographs();
}
