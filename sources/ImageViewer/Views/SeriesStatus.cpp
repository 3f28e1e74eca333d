#include "ImageViewer/Views/SeriesStatus.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "StudyDataModel/Images/DMImage.h"

SeriesStatus::SeriesStatus(const DMDicomTreeElement& series, DMLumedraDoc& document)
    : isLoading(document.GetOperations().IsLoadingImages()) {
    const auto& displaySets = document.GetDisplaySets();
    if (IsOfPriorStudy(series, displaySets))
        priorDate = DescribeStudyDate(series, displaySets);
    else if (IsOtherStudyOfSameDay(series, displaySets))
        sharedDate = DescribeStudyDate(series, displaySets);
    for (const auto* element : displaySets.GetExpectedImages(series)) {
        const auto* const image = dynamic_cast<const DMImage*>(element);
        if (!image || image->IsLoaded())
            continue;
        ++missingImages;
        if (!isLoading && missingReason.empty())
            missingReason = image->GetInvalidReason();
    }
    if (!isLoading)
        unloadedSeries = displaySets.GetUnloadedDisplaySets().size();
    if (document.AreImagesShown())
        unseenImages = displaySets.CountUnseenRadiographs();
}
