#include "WorklistViewer/Lists/ReadDocumentContent.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"

namespace {

constexpr std::uint32_t valueTags[] = {tag::CodeValue,
                                       tag::CodingSchemeDesignator,
                                       tag::CodingSchemeVersion,
                                       tag::CodeMeaning,
                                       tag::ReferencedSOPClassUID,
                                       tag::ReferencedSOPInstanceUID,
                                       tag::ReferencedFrameNumber,
                                       tag::MappingResource,
                                       tag::TemplateIdentifier,
                                       tag::RelationshipType,
                                       tag::ValueType,
                                       tag::TextValue,
                                       tag::PersonName};

constexpr std::uint32_t sequenceTags[] = {tag::ReferencedPerformedProcedureStepSequence,
                                          tag::ReferencedSeriesSequence,
                                          tag::ReferencedSOPSequence,
                                          tag::ConceptNameCodeSequence,
                                          tag::ConceptCodeSequence,
                                          tag::ReferencedRequestSequence,
                                          tag::PerformedProcedureCodeSequence,
                                          tag::CurrentRequestedProcedureEvidenceSequence,
                                          tag::ContentTemplateSequence,
                                          tag::IdenticalDocumentsSequence,
                                          tag::ContentSequence};

// The name of the document itself tells nothing of what it is about.
bool IsWanted(std::uint32_t tag, const std::string& value) {
    return !value.empty() && !(tag == tag::CodeMeaning && value == "Document Title");
}

void ReadItems(const DMDataset& parent, std::map<std::uint32_t, std::string>& content) {
    for (const auto sequence : sequenceTags) {
        DMDataset item;
        for (std::size_t index = 0; parent.GetSequenceItem(sequence, index, item) == DMBasicErrorCode::SUCCESS;
             ++index) {
            for (const auto tag : valueTags)
                if (std::string value; item.FindString(tag, value) == DMBasicErrorCode::SUCCESS && IsWanted(tag, value))
                    content.emplace(tag, value);
            ReadItems(item, content);
        }
    }
}

} // namespace

std::map<std::uint32_t, std::string> ReadDocumentContent(const DMDataset& document) {
    std::map<std::uint32_t, std::string> content;
    ReadItems(document, content);
    return content;
}
