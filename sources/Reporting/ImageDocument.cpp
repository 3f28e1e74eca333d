#include "Reporting/ImageDocument.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DicomIdentity.h"
#include "Platform/Texts/TextCase.h"
#include "StudyDataModel/Images/DMImage.h"

#include <array>
#include <ctime>

namespace {

// Old equipment parts year, month and day.
std::string GetDate(const DMImage& image, std::uint32_t tag) {
    std::string digits = GetStoredValue(image, tag);
    std::erase_if(digits, [](unsigned char character) { return !std::isdigit(character); });
    if (!digits.empty())
        digits.resize(8, '0');
    return digits;
}

std::string FormatNow(const char* format) {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    std::array<char, 32> text;
    return {text.data(), std::strftime(text.data(), text.size(), format, &local)};
}

} // namespace

std::string GetStoredValue(const DMImage& image, std::uint32_t tag) {
    return image.GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
}

ImageDocument::ImageDocument(const DMImage& image, const std::string& modality, const std::string& sopClassUid) {
    if (const auto* const listed = image.GetAncestor(level::Study))
        study.emplace(*listed);
    for (const auto tag : {tag::StudyInstanceUID, tag::SeriesInstanceUID, tag::SOPInstanceUID})
        imageKeys.SetAttributeValue(tag, GetStoredValue(image, tag));

    // The character set comes first: all texts follow it, as far as it has their letters. The others a document must
    // have, though the image may lack them.
    for (const auto tag : {tag::SpecificCharacterSet, tag::PatientName, tag::PatientID, tag::StudyInstanceUID,
                           tag::StudyTime, tag::StudyID, tag::AccessionNumber, tag::ReferringPhysicianName})
        SetValue(tag, GetStoredValue(image, tag));
    for (const auto tag : {tag::PatientBirthDate, tag::StudyDate})
        SetValue(tag, GetDate(image, tag));
    SetValue(tag::PatientSex, platform::ToUpper(GetStoredValue(image, tag::PatientSex)));
    for (const auto tag : {tag::SeriesNumber, tag::InstanceNumber}) {
        const std::string number = GetStoredValue(image, tag);
        SetValue(tag, number.empty() ? "1" : number);
    }
    for (const auto tag : {tag::NameOfPhysiciansReadingStudy, tag::StudyDescription, tag::SeriesDescription,
                           tag::InstanceCreationDate, tag::InstanceCreationTime})
        if (const std::string value = GetStoredValue(image, tag); !value.empty())
            SetValue(tag, value);

    SetValue(tag::Modality, modality);
    SetValue(tag::Manufacturer, "VELTO HAMEL");
    SetValue(tag::SeriesInstanceUID, GenerateUid());
    SetValue(tag::SOPClassUID, sopClassUid);
    SetValue(tag::ValueType, "CONTAINER");
    SetValue(tag::ContinuityOfContent, "SEPARATE");
}

void ImageDocument::BeginContent(const ConceptCode& name) {
    SetValue(tag::SOPInstanceUID, GenerateUid());
    SetValue(tag::ContentDate, FormatNow("%Y%m%d"));
    SetValue(tag::ContentTime, FormatNow("%H%M%S"));
    RemoveTag(tag::ConceptNameCodeSequence);
    RemoveTag(tag::ContentSequence);
    AddCode(*this, tag::ConceptNameCodeSequence, name);
}

ContentItem::ContentItem(std::string_view relationship, std::string_view valueType,
                         const std::optional<ConceptCode>& name) {
    SetValue(tag::RelationshipType, relationship);
    SetValue(tag::ValueType, valueType);
    if (valueType == "CONTAINER")
        SetValue(tag::ContinuityOfContent, "SEPARATE");
    if (name)
        AddCode(*this, tag::ConceptNameCodeSequence, *name);
}

void AddCode(DMDataset& dataset, std::uint32_t sequenceTag, const ConceptCode& code) {
    DMDataset item;
    item.SetValue(tag::CodingSchemeDesignator, code.scheme);
    item.SetValue(tag::CodeValue, code.value);
    item.SetValue(tag::CodeMeaning, code.meaning);
    dataset.AddSequenceItem(sequenceTag, item);
}
