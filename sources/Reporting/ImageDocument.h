#pragma once

#include "DicomDataModel/DMDataset.h"

#include <optional>
#include <string>
#include <string_view>

class DMImage;

// What stands in a document as a code, such as the name of a heading
struct ConceptCode {
    std::string scheme;
    std::string value;
    std::string meaning;
};

// A new DICOM document about an image. It belongs to the image's patient and study and is a series of its own.
class ImageDocument : public DMDataset {
protected:
    explicit ImageDocument(const DMImage& image) : image(image) {} // which must outlive the document

    // Whom and what it is about, when it was made, and the name of its root.
    void WriteHeader(const std::string& modality, const std::string& sopClassUid, const ConceptCode& name);
    std::string GetImageValue(std::uint32_t tag) const; // as stored; empty when there is none

private:
    void CopyValue(std::uint32_t tag);
    void CopyDate(std::uint32_t tag);

    const DMImage& image;
};

// A part of a document's content, to be added to the Content Sequence of the document or of another part.
class ContentItem : public DMDataset {
public:
    ContentItem(std::string_view relationship, std::string_view valueType,
                const std::optional<ConceptCode>& name = std::nullopt);
};

void AddCode(DMDataset& dataset, std::uint32_t sequenceTag, const ConceptCode& code);
std::string FormatNow(const char* format); // as strftime does
