#pragma once

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DMDicomAttributesContainer.h"
#include "StudyDataModel/Workflows/StudyNews.h"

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

// A new DICOM document about an image, which it does not need any more once it is made. It belongs to the image's
// patient and study and is a series of its own.
class ImageDocument : public DMDataset {
public:
    const DMDicomAttributesContainer& GetImageKeys() const { return imageKeys; } // by which archives find the image
    const std::optional<ListedStudy>& GetStudy() const { return study; }         // none for an image that is in none
    virtual std::string DescribeContent() const = 0;                             // for people to read

protected:
    ImageDocument(const DMImage& image, const std::string& modality, const std::string& sopClassUid);

    // Its content is to be written now, perhaps once more: it is another document then.
    void BeginContent(const ConceptCode& name);

private:
    DMDicomAttributesContainer imageKeys;
    std::optional<ListedStudy> study;
};

// A part of a document's content, to be added to the Content Sequence of the document or of another part.
class ContentItem : public DMDataset {
public:
    ContentItem(std::string_view relationship, std::string_view valueType,
                const std::optional<ConceptCode>& name = std::nullopt);
};

void AddCode(DMDataset& dataset, std::uint32_t sequenceTag, const ConceptCode& code);
std::string GetStoredValue(const DMImage& image, std::uint32_t tag); // empty when there is none
