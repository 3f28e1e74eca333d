#include "Reporting/AddToStudy.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/WorkList/CreateTreeElement.h"

void AddToStudy(DMDicomTreeElement& study, std::unique_ptr<DMDataset> stored, DMLumedraDoc& document) {
    auto series = CreateTreeElement(*stored, level::Series);
    std::string seriesUid;
    stored->FindString(tag::SeriesInstanceUID, seriesUid);
    series->SetAttributeValue(tag::SeriesInstanceUID, seriesUid);
    auto image = CreateTreeElement(std::move(stored));
    DMImage& added = *image;
    series->AddChild(std::move(image));
    study.AddChild(std::move(series));
    study.GetChildren().back()->SetSelected(study.IsSelected(), false, true);
    added.ValidateDataset();
    DMDicomHint hint(level::Study);
    document.UpdateAllViews(nullptr, hint::ElementsLoaded, &hint);
}
