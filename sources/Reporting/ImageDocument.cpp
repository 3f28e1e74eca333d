#include "Reporting/ImageDocument.h"

#include "DicomDataModel/DicomIdentity.h"
#include "DicomDataModel/DicomTags.h"
#include "Platform/TextCase.h"
#include "StudyDataModel/DMImage.h"

#include <array>
#include <ctime>

void ImageDocument::WriteHeader(const std::string& modality, const std::string& sopClassUid, const ConceptCode& name) {
    CopyValue(tag::SpecificCharacterSet); // first: all texts follow it, as far as it has their letters
    // A document must have these, though the image may lack them.
    for (const auto tag : {tag::PatientName, tag::PatientID, tag::StudyInstanceUID, tag::StudyTime, tag::StudyID,
                           tag::AccessionNumber, tag::ReferringPhysicianName})
        CopyValue(tag);
    for (const auto tag : {tag::PatientBirthDate, tag::StudyDate})
        CopyDate(tag);
    SetValue(tag::PatientSex, platform::ToUpper(GetImageValue(tag::PatientSex)));
    for (const auto tag : {tag::SeriesNumber, tag::InstanceNumber})
        SetValue(tag, GetImageValue(tag).empty() ? "1" : GetImageValue(tag));

    for (const auto tag : {tag::NameOfPhysiciansReadingStudy, tag::StudyDescription, tag::SeriesDescription,
                           tag::InstanceCreationDate, tag::InstanceCreationTime})
        if (!GetImageValue(tag).empty())
            CopyValue(tag);

    SetValue(tag::Modality, modality);
    SetValue(tag::Manufacturer, "VELTO HAMEL");
    SetValue(tag::SeriesInstanceUID, GenerateUid());
    SetValue(tag::SOPClassUID, sopClassUid);
    SetValue(tag::SOPInstanceUID, GenerateUid());
    SetValue(tag::ContentDate, FormatNow("%Y%m%d"));
    SetValue(tag::ContentTime, FormatNow("%H%M%S"));

    SetValue(tag::ValueType, "CONTAINER");
    SetValue(tag::ContinuityOfContent, "SEPARATE");
    AddCode(*this, tag::ConceptNameCodeSequence, name);
}

std::string ImageDocument::GetImageValue(std::uint32_t tag) const {
    return image.GetAttributeValue(tag, Relatives::Ancestors, ValueForm::Stored).value_or("");
}

void ImageDocument::CopyValue(std::uint32_t tag) {
    SetValue(tag, GetImageValue(tag));
}

// Old equipment parts year, month and day.
void ImageDocument::CopyDate(std::uint32_t tag) {
    std::string digits = GetImageValue(tag);
    std::erase_if(digits, [](unsigned char character) { return !std::isdigit(character); });
    if (!digits.empty())
        digits.resize(8, '0');
    SetValue(tag, digits);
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

std::string FormatNow(const char* format) {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    std::array<char, 32> text;
    return {text.data(), std::strftime(text.data(), text.size(), format, &local)};
}
