#include "ImageViewer/Views/SeriesStatus.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/DMDisplaySetManager.h"
#include "LumedraDataModel/Hanging/StudyAge.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"

namespace {

bool IsOfDisc(DMLumedraDoc& document) {
    const auto* const location = document.GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation();
    return location && location->GetLocationType() == ArchiveLocationType::DicomDir;
}

std::string FindOtherPatient(const DMImage& image) {
    const std::string own = image.GetDataset()->FindValue(tag::PatientName).value_or("");
    const std::string listed =
        image.GetAttributeValue(tag::PatientName, Relatives::Ancestors, ValueForm::Stored).value_or("");
    return own.empty() || listed.empty() || DoNamesAgree(listed, own) ? "" : FormatPersonName(own);
}

} // namespace

SeriesStatus::SeriesStatus(const DMDicomTreeElement& series, DMLumedraDoc& document)
    : isLoading(document.GetOperations().IsLoadingImages()) {
    const auto& displaySets = document.GetDisplaySets();
    if (IsOfPriorStudy(series, displaySets))
        priorDate = DescribeStudyDate(series, displaySets);
    else if (IsOtherStudyOfSameDay(series, displaySets))
        sharedDate = DescribeStudyDate(series, displaySets);
    const DMImage* loaded = nullptr;
    for (const auto* element : displaySets.GetExpectedImages(series)) {
        const auto* const image = dynamic_cast<const DMImage*>(element);
        if (!image)
            continue;
        if (image->IsLoaded()) {
            loaded = image;
            continue;
        }
        ++missingImages;
        if (!isLoading && missingReason.empty())
            missingReason = image->GetInvalidReason();
    }
    if (loaded && IsOfDisc(document))
        patientInImages = FindOtherPatient(*loaded);
    if (!isLoading)
        unloadedSeries = displaySets.GetUnloadedDisplaySets().size();
    if (!document.AreImagesShown())
        return;
    unseenImages = displaySets.CountUnseenRadiographs();
    for (const auto* displaySet : displaySets.GetDisplaySetsOfUnseenKinds()) {
        const DMDicomTreeElement& unseen = *displaySet->GetSeries();
        const std::string kind =
            unseen.GetAttributeValue(tag::Modality).value_or("") + " " + DescribeStudyDate(unseen, displaySets);
        if (unseenKinds.find(kind) == std::string::npos)
            unseenKinds += (unseenKinds.empty() ? "" : ", ") + kind;
    }
}
