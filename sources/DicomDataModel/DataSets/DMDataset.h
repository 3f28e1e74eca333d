#pragma once

#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/DMBasicErrorCode.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

class DcmDataset;
class DcmElement;
class DcmItem;
class DMDicomAttribute;
class DMDicomAttributesContainer;

// A DICOM data set, or one item of a sequence in another one. All text is UTF-8 here, whatever character set the data
// set declares, and without the blanks that pad it to an even length. Several values are parted by backslashes.
//
// Readers answer with a code and never throw for a value that is absent (TAG_NOT_FOUND), empty (NO_VALUE) or of another
// kind (VR_MISMATCH); their output then stays as it was. Writers throw TAG_ERROR with the name of the tag.
// One thread at a time may use a data set.
class DMDataset {
public:
    DMDataset();
    explicit DMDataset(const std::string& path); // loads the file; long values stay there until they are read
    explicit DMDataset(std::unique_ptr<DcmDataset> dataset);
    explicit DMDataset(const DMDicomAttributesContainer& attributes);
    virtual ~DMDataset();
    DMDataset(const DMDataset&) = delete;
    DMDataset& operator=(const DMDataset&) = delete;

    // The data set as one of its frames has it; the first is 1. Enhanced images keep window, rescaling, spacing,
    // position and orientation in functional groups, for each frame or for all of them. They are found there like any
    // other value; the whole data set answers with those of its first frame. The frame must not outlive it.
    DMDataset GetFrame(int number) const;

    bool HasDataset() const { return content != nullptr; }
    // The toolkit's data set, which stays owned here; null for an item.
    DcmDataset* GetDcmDataset() const { return owned.get(); }

    DMErrorCode FindUint16(std::uint32_t tag, std::uint16_t& value) const;
    DMErrorCode FindSint16(std::uint32_t tag, std::int16_t& value) const;
    DMErrorCode FindSint32(std::uint32_t tag, std::int32_t& value) const;
    DMErrorCode FindFloat64(std::uint32_t tag, double& value) const; // the first one, also of a text value
    DMErrorCode FindString(std::uint32_t tag, std::string& value) const;
    // The words stay owned by the data set. Signed ones and bytes are given as words too, the first byte in the low
    // half.
    DMErrorCode FindWordArray(std::uint32_t tag, std::span<const std::uint16_t>& words) const;
    DMErrorCode FindPixelData(std::span<const std::uint16_t>& words) const;

    // Store the default when there is no value; the answer tells why.
    DMErrorCode FindUint16OrDefault(std::uint32_t tag, std::uint16_t& value, std::uint16_t defaultValue) const;
    DMErrorCode FindStringOrDefault(std::uint32_t tag, std::string& value, std::string_view defaultValue) const;

    // Throw TAG_ERROR when there is no value.
    std::uint16_t GetUint16(std::uint32_t tag) const;
    std::span<const std::uint16_t> GetPixelData() const;

    // Any value as text; of a sequence the meaning of its first view code. The answer is
    // SUCCESS, TAG_NOT_FOUND or NO_VALUE, the latter two with an empty text; anything else throws.
    DMErrorCode GetValueString(std::uint32_t tag, std::string& text) const;
    // The same, but none for an absent value: an answer that leaves it out has not said that it is empty.
    std::optional<std::string> FindValue(std::uint32_t tag) const;

    // Creates or replaces the element; an empty text makes it empty. When the data set's character set cannot hold the
    // text, the whole data set moves to one that can.
    void SetValue(std::uint32_t tag, std::string_view text);
    void SetUint16(std::uint32_t tag, std::uint16_t value);
    DMErrorCode RemoveTag(std::uint32_t tag);

    // Of texts that have come without one.
    void DeclareCharacterSet(const std::string& characterSet);

    DMErrorCode ContainsTag(std::uint32_t tag) const;
    DMErrorCode GetTagAt(std::size_t index, std::uint32_t& tag) const;

    // Makes the view show an item (0 = first; END_OF_SEQUENCE past the last). It must not outlive this data set.
    DMErrorCode GetSequenceItem(std::uint32_t sequenceTag, std::size_t index, DMDataset& view) const;
    void AddSequenceItem(std::uint32_t sequenceTag, const DMDataset& item); // appends a copy
    // The value of a tag in the first item; writing creates the item when there is none.
    DMErrorCode GetSequenceItemString(std::uint32_t sequenceTag, std::uint32_t tag, std::string& text) const;
    DMErrorCode SetSequenceItemString(std::uint32_t sequenceTag, std::uint32_t tag, std::string_view text);

    DMErrorCode GetAttribute(DMDicomAttribute& attribute) const; // fills the value by the attribute's tag
    DMErrorCode PutAttribute(const DMDicomAttribute& attribute);
    DMErrorCode MergeAttribute(const DMDicomAttribute& attribute); // only when there is no value yet

    // Adds the creator elements of the private groups that were written to. Call it before sending.
    void PutPrivateCreators();
    void PutAllPrivateCreators();
    bool RemovePrivateTags(); // false when there are none

    void SaveToFile(const std::string& path) const;

    // The tree level that the start of a text value names ("SERIES" is 3); -1 for none.
    int GetLevelFromText(std::uint32_t tag) const;

private:
    DMDataset(DcmItem* content, int frameNumber);

    DMErrorCode FindElement(std::uint32_t tag, DcmElement*& element) const;
    DMErrorCode FindAnyValue(std::uint32_t tag, std::string& text) const;
    void NoteGroupUse(std::uint32_t tag);

    std::unique_ptr<DcmDataset> owned; // null for an item of another data set
    DcmItem* content = nullptr;
    int frameNumber = 1;
    const void* sequence = nullptr; // that an item belongs to
    std::size_t itemIndex = 0;
    bool usesGroup2E15 = false;
    bool usesGroup2E17 = false;
};
