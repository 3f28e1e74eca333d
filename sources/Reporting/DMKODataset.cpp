#include "Reporting/DMKODataset.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <dcmtk/dcmdata/dcuid.h>

DMKODataset::DMKODataset(const DMImage& image, int frame)
    : ImageDocument(image, "KO", UID_KeyObjectSelectionDocumentStorage) {
    imageReference.SetValue(tag::ReferencedSOPClassUID, GetStoredValue(image, tag::SOPClassUID));
    imageReference.SetValue(tag::ReferencedSOPInstanceUID, GetStoredValue(image, tag::SOPInstanceUID));
    AddSequenceItem(tag::ReferencedPerformedProcedureStepSequence, imageReference);

    DMDataset series;
    series.SetValue(tag::SeriesInstanceUID, GetStoredValue(image, tag::SeriesInstanceUID));
    series.AddSequenceItem(tag::ReferencedSOPSequence, imageReference);
    DMDataset study;
    study.SetValue(tag::StudyInstanceUID, GetStoredValue(image, tag::StudyInstanceUID));
    study.AddSequenceItem(tag::ReferencedSeriesSequence, series);
    AddSequenceItem(tag::CurrentRequestedProcedureEvidenceSequence, study);
    if (frame > 0)
        imageReference.SetValue(tag::ReferencedFrameNumber, std::to_string(frame)); // for the content alone

    DMDataset contentTemplate;
    contentTemplate.SetValue(tag::MappingResource, "DCMR");
    contentTemplate.SetValue(tag::TemplateIdentifier, "2010");
    AddSequenceItem(tag::ContentTemplateSequence, contentTemplate);
}

const std::vector<ConceptCode>& DMKODataset::GetDocumentTitles() {
    static const std::vector<ConceptCode> titles = {
        {"DCM", "113000", "Of Interest"},           {"DCM", "113001", "Rejected for Quality Reasons"},
        {"DCM", "113002", "For Refering Provider"}, {"DCM", "113003", "For Surgery"},
        {"DCM", "113004", "For Teaching"},          {"DCM", "113005", "For Conference"},
        {"DCM", "113006", "For Therapy"},           {"DCM", "113007", "For Patient"},
        {"DCM", "113008", "For Peer Review"},       {"DCM", "113009", "For Research"},
        {"DCM", "113010", "Quality Issue"},         {"DCM", "113013", "Best In Set"},
        {"DCM", "113018", "For Printing"},          {"DCM", "113020", "For Report Attachment"},
    };
    return titles;
}

void DMKODataset::SetDocumentContent(const std::string& text, const std::string& observer, int titleIndex) {
    description = text;
    observerName = observer;
    const auto index = static_cast<std::size_t>(std::max(titleIndex, 0));
    if (index >= GetDocumentTitles().size())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "There is no matching document title.\n");
    title = GetDocumentTitles()[index];
}

void DMKODataset::Create() {
    BeginContent(title);
    if (!observerName.empty())
        AddObserver();
    AddContent();
}

std::string DMKODataset::DescribeContent() const {
    const auto frame = imageReference.FindValue(tag::ReferencedFrameNumber);
    return "Series " + FindValue(tag::SeriesNumber).value_or("") + ", image " +
           FindValue(tag::InstanceNumber).value_or("") + (frame ? ", frame " + *frame : "") + ": " + description;
}

void DMKODataset::AddObserver() {
    ContentItem type("HAS OBS CONTEXT", "CODE", {{"DCM", "121005", "Observer Type"}});
    AddCode(type, tag::ConceptCodeSequence, {"DCM", "121006", "Person"});
    AddSequenceItem(tag::ContentSequence, type);

    ContentItem name("HAS OBS CONTEXT", "PNAME", {{"DCM", "121008", "Person Observer Name"}});
    name.SetValue(tag::PersonName, observerName);
    AddSequenceItem(tag::ContentSequence, name);
}

void DMKODataset::AddContent() {
    ContentItem comment("CONTAINS", "TEXT", {{"DCM", "113012", "Key Object Description"}});
    comment.SetValue(tag::TextValue, description);
    AddSequenceItem(tag::ContentSequence, comment);

    ContentItem reference("CONTAINS", "IMAGE");
    reference.AddSequenceItem(tag::ReferencedSOPSequence, imageReference);
    AddSequenceItem(tag::ContentSequence, reference);
}
