#include "Reporting/DMSRDataset.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DicomErrors.h"

#include <dcmtk/dcmdata/dctk.h>

DMSRDataset::DMSRDataset(const DMImage& image) : ImageDocument(image, "SR", UID_BasicTextSRStorage) {
    SetValue(tag::CompletionFlag, "COMPLETE");
    SetValue(tag::VerificationFlag, "UNVERIFIED");
    for (const auto& sequence : {DCM_ReferencedPerformedProcedureStepSequence, DCM_PerformedProcedureCodeSequence})
        ThrowDicomConditionError(GetDcmDataset()->insertEmptyElement(sequence), "The report cannot be written.");
}

void DMSRDataset::Create(const std::string& seriesDescription) {
    SetValue(tag::SeriesDescription, seriesDescription);
    BeginContent({"IHEY2", "1003", " Imaging"});
    AddContent();
}

std::string DMSRDataset::DescribeContent() const {
    std::string all;
    for (const std::string& text : texts)
        all += text + "\n";
    return all;
}

void DMSRDataset::AddContent() {
    ContentItem container("CONTAINS", "CONTAINER");
    for (const std::string& text : texts) {
        SetValue(tag::TextValue, text); // where workstations look for it; other programs read the item
        AddTextItem(container, "Report", text);
    }
    AddSequenceItem(tag::ContentSequence, container);
}

void DMSRDataset::AddTextItem(DMDataset& container, const std::string& heading, const std::string& text) {
    ContentItem item("CONTAINS", "TEXT", {{"DCM", "121071", heading}});
    item.SetValue(tag::TextValue, text);
    container.AddSequenceItem(tag::ContentSequence, item);
}
