#include "ImageViewer/Views/SeriesStatus.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/MammographyView.h"
#include "LumedraDataModel/Hanging/RawMammogram.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Hanging/UnseenImages.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Images/Slice.h"

namespace {

bool HasSeveral(std::optional<double> Weighting::*value, const std::vector<Weighting>& weightings) {
    std::set<double> values;
    for (const Weighting& weighting : weightings)
        if (weighting.*value)
            values.insert(*(weighting.*value));
    return values.size() > 1;
}

} // namespace

bool HasBothSides(const DMDisplaySetManager& opened) {
    std::set<std::string> sides;
    for (const auto* const displaySet : opened.GetDisplaySets(DMDisplaySetManager::Reports::Excluded))
        for (const auto& frame : displaySet->GetFrameList()) {
            sides.insert(GetMammographyView(*frame->GetImage()).side);
            if (frame->IsStackModality())
                break; // all of them show the same one
        }
    return sides.contains("R") && sides.contains("L");
}

SeriesStatus::SeriesStatus(const DMDicomTreeElement& series, DMLumedraDoc& document)
    : isLoading(document.GetOperations().IsLoadingImages()) {
    const auto& displaySets = document.GetDisplaySets();
    if (IsOfPriorStudy(series, displaySets))
        priorDate = DescribeStudyDate(series, displaySets);
    else if (IsOtherStudyOfSameDay(series, displaySets))
        sharedDate = DescribeStudyDate(series, displaySets);
    if (displaySets.GetStudies().size() > 1)
        studyDescription = series.GetAttributeValue(tag::StudyDescription, Relatives::All).value_or("");
    hasBothSides = HasBothSides(displaySets);
    const bool isMagneticResonance = series.GetAttributeValue(tag::Modality) == "MR";
    std::vector<Weighting> weightings;
    for (auto* element : displaySets.GetExpectedImages(series)) {
        auto* const image = dynamic_cast<DMImage*>(element);
        if (!image)
            continue;
        if (image->IsLoaded()) {
            if (isMagneticResonance)
                for (const auto& frame : *image->GetFrameList())
                    weightings.push_back(frame->GetSlice().weighting);
            continue;
        }
        if (IsRawOfShownMammogram(*image))
            continue;
        ++missingImages;
        if (!isLoading && missingReason.empty())
            missingReason = image->GetInvalidReason();
    }
    hasSeveralBValues = HasSeveral(&Weighting::bValue, weightings);
    hasSeveralEchoTimes = HasSeveral(&Weighting::echoTime, weightings);
    if (!isLoading)
        unloadedSeries = displaySets.GetUnloadedDisplaySets().size();
    if (document.AreImagesShown())
        notShown = DescribeUnseenImages(displaySets);
}
