#include "DicomDataModel/DataSets/DMDataset.h"

#include "DicomDataModel/DataSets/DMDicomAttribute.h"
#include "DicomDataModel/DataSets/DMDicomAttributesContainer.h"
#include "DicomDataModel/DataSets/DMDicomDictionary.h"
#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DatasetText.h"
#include "DicomDataModel/DataSets/DicomStrings.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "DicomDataModel/Network/DicomInput.h"
#include "DicomDataModel/Network/DicomOutput.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <dcmtk/dcmdata/dctk.h>

#include <charconv>
#include <cmath>
#include <limits>

namespace {

constexpr auto SUCCESS = DMBasicErrorCode::SUCCESS;

DcmTagKey KeyOf(std::uint32_t tag) {
    return DcmTagKey(static_cast<Uint16>(tag >> 16), static_cast<Uint16>(tag));
}

[[noreturn]] void ThrowTagError(std::uint32_t tag, std::source_location where = std::source_location::current()) {
    throw DMException(DMDicomErrorCode::TAG_ERROR, DMDicomDictionary::GetTagName(tag), where);
}

DMErrorCode Search(DcmItem* item, std::uint32_t tag, DcmElement*& element) {
    if (!item)
        return DMDicomErrorCode::NO_DATASET;
    const OFCondition condition = item->findAndGetElement(KeyOf(tag), element);
    if (condition == EC_TagNotFound)
        return DMDicomErrorCode::TAG_NOT_FOUND;
    return condition.good() && element ? SUCCESS : DMDicomErrorCode::ILLEGAL_CALL;
}

// Where enhanced images keep what may differ between their frames
struct FunctionalGroup {
    std::uint32_t tag;
    std::uint32_t sequenceTag;
    std::uint32_t tagInGroup = tag; // the same value, which has another name there
};

constexpr FunctionalGroup functionalGroups[] = {
    {tag::ImagePositionPatient, tag::PlanePositionSequence},
    {tag::ImageOrientationPatient, tag::PlaneOrientationSequence},
    {tag::PixelSpacing, tag::PixelMeasuresSequence},
    {tag::SliceThickness, tag::PixelMeasuresSequence},
    {tag::WindowCenter, tag::FrameVOILUTSequence},
    {tag::WindowWidth, tag::FrameVOILUTSequence},
    {tag::VOILUTSequence, tag::FrameVOILUTSequence},
    {tag::RescaleIntercept, tag::PixelValueTransformationSequence},
    {tag::RescaleSlope, tag::PixelValueTransformationSequence},
    {tag::RepetitionTime, tag::MRTimingAndRelatedParametersSequence},
    {tag::EchoTime, tag::MREchoSequence, tag::EffectiveEchoTime},
    {tag::DiffusionBValue, tag::MRDiffusionSequence},
    {tag::ImageLaterality, tag::FrameAnatomySequence, tag::FrameLaterality},
};

// Null when there is none.
DcmItem* FindItem(DcmItem* item, std::uint32_t sequenceTag, int index) {
    DcmElement* element = nullptr;
    Search(item, sequenceTag, element);
    auto* const sequence = dynamic_cast<DcmSequenceOfItems*>(element);
    return sequence && index >= 0 && index < static_cast<int>(sequence->card()) ? sequence->getItem(index) : nullptr;
}

// Reads a number of the given representation, or one held as text. The latter loses the bits that the type lacks.
template <class Number>
DMErrorCode FindInteger(DcmItem* item, std::uint32_t tag, DcmEVR representation,
                        OFCondition (DcmElement::*get)(Number&, unsigned long), Number& value) {
    DcmElement* element = nullptr;
    if (const auto found = Search(item, tag, element); found != SUCCESS)
        return found;
    if (element->getLength() == 0)
        return DMDicomErrorCode::NO_VALUE;

    Number number = 0;
    Sint32 textNumber = 0;
    OFCondition condition;
    if (element->ident() == representation) {
        condition = (element->*get)(number, 0);
    } else if (element->ident() == EVR_IS) {
        condition = element->getSint32(textNumber);
        number = static_cast<Number>(textNumber);
    } else {
        return DMDicomErrorCode::VR_MISMATCH;
    }
    if (condition.bad())
        return DMDicomErrorCode::ILLEGAL_CALL;
    value = number;
    return SUCCESS;
}

// How many characters each value may have. Only names are cut: a number, a range of dates or a UID would become
// another.
std::size_t GetMaximalLength(DcmElement& element) {
    switch (element.ident()) {
    case EVR_AE:
    case EVR_CS:
        return 16;
    case EVR_AS:
        return 4;
    default:
        return std::string::npos;
    }
}

std::string CutValues(std::string_view text, std::size_t maximalLength) {
    std::string result;
    std::size_t length = 0;
    for (const char byte : text) {
        const bool beginsCharacter = (byte & 0xC0) != 0x80;
        length = byte == '\\' ? 0 : length + beginsCharacter;
        if (length <= maximalLength)
            result += byte;
    }
    return result;
}

template <class Number>
std::string ToText(Number number) {
    std::array<char, 32> buffer;
    return {buffer.data(), std::to_chars(buffer.data(), buffer.data() + buffer.size(), number).ptr};
}

// The first value of an element that holds binary numbers; none for any other.
std::optional<std::string> GetNumberText(DcmElement& element) {
    Float32 single = 0;
    Float64 number = 0;
    OFString text;
    switch (element.ident()) {
    case EVR_FL:
        return element.getFloat32(single).good() ? std::optional(ToText(single)) : std::nullopt;
    case EVR_FD:
        return element.getFloat64(number).good() ? std::optional(ToText(number)) : std::nullopt;
    case EVR_SL:
    case EVR_SS:
    case EVR_UL:
    case EVR_US:
        return element.getOFString(text, 0).good() ? std::optional(std::string(text.c_str())) : std::nullopt;
    default:
        return std::nullopt;
    }
}

struct NumberRange {
    DcmEVR representation;
    double lowest;
    double highest;
    bool isWhole;
};

constexpr double highestDouble = std::numeric_limits<double>::max();
constexpr double highestFloat = std::numeric_limits<float>::max();
constexpr NumberRange numberRanges[] = {
    {EVR_US, 0, 0xFFFF, true},
    {EVR_SS, -0x8000, 0x7FFF, true},
    {EVR_UL, 0, 0xFFFFFFFF, true},
    {EVR_SL, -0x80000000L, 0x7FFFFFFF, true},
    {EVR_FL, -highestFloat, highestFloat, false},
    {EVR_FD, -highestDouble, highestDouble, false},
};

// Whether the text can be stored in the representation without becoming something else.
bool CanHold(DcmVR representation, std::string_view text) {
    const auto* range = std::ranges::find(numberRanges, representation.getEVR(), &NumberRange::representation);
    if (range == std::end(numberRanges))
        return representation.isaString();
    return text.empty() || std::ranges::all_of(SplitString(text, '\\'), [=](const std::string& value) {
               const auto number = ParseNumber(value);
               return number && *number >= range->lowest && *number <= range->highest &&
                      (!range->isWhole || *number == std::trunc(*number));
           });
}

} // namespace

DMDataset::DMDataset() : DMDataset(std::make_unique<DcmDataset>()) {}

DMDataset::DMDataset(std::unique_ptr<DcmDataset> dataset) : owned(std::move(dataset)), content(owned.get()) {}

DMDataset::DMDataset(const std::string& path) {
    const std::string description = "The file cannot be read, it may be damaged: " + path;
    DcmFileFormat file;
    ThrowDicomConditionError(ReadDicomFile(path, file), description);
    owned.reset(file.getAndRemoveDataset());
    content = owned.get();
    if (!owned)
        throw DMException(DMDicomErrorCode::NO_DATASET, description);
}

DMDataset::DMDataset(const DMDicomAttributesContainer& attributes) : DMDataset() {
    for (const auto& [tag, attribute] : attributes.GetAttributes())
        MergeAttribute(attribute);
}

DMDataset::DMDataset(DcmItem* content, int frameNumber) : content(content), frameNumber(frameNumber) {}

DMDataset::~DMDataset() = default;

DMDataset DMDataset::GetFrame(int number) const {
    return {content, number};
}

DMErrorCode DMDataset::FindElement(std::uint32_t tag, DcmElement*& element) const {
    const auto* const group = std::ranges::find(functionalGroups, tag, &FunctionalGroup::tag);
    if (group != std::end(functionalGroups))
        for (const auto& [groupsTag, index] : {std::pair{tag::PerFrameFunctionalGroupsSequence, frameNumber - 1},
                                               {tag::SharedFunctionalGroupsSequence, 0}})
            if (DcmItem* const item = FindItem(FindItem(content, groupsTag, index), group->sequenceTag, 0);
                Search(item, group->tagInGroup, element) == SUCCESS)
                return SUCCESS;
    return Search(content, tag, element);
}

DMErrorCode DMDataset::FindUint16(std::uint32_t tag, std::uint16_t& value) const {
    return FindInteger(content, tag, EVR_US, &DcmElement::getUint16, value);
}

DMErrorCode DMDataset::FindSint16(std::uint32_t tag, std::int16_t& value) const {
    return FindInteger(content, tag, EVR_SS, &DcmElement::getSint16, value);
}

DMErrorCode DMDataset::FindSint32(std::uint32_t tag, std::int32_t& value) const {
    return FindInteger(content, tag, EVR_SL, &DcmElement::getSint32, value);
}

DMErrorCode DMDataset::FindFloat64(std::uint32_t tag, double& value) const {
    DcmElement* element = nullptr;
    if (const auto found = FindElement(tag, element); found != SUCCESS)
        return found;
    std::string text;
    if (element->ident() == EVR_FL || element->ident() == EVR_FD)
        text = GetNumberText(*element).value_or("");
    else if (const auto found = FindString(tag, text); found != SUCCESS)
        return found;
    const auto number = ParseNumber(text.substr(0, text.find('\\')));
    if (!number)
        return DMDicomErrorCode::NO_VALUE;
    value = *number;
    return SUCCESS;
}

DMErrorCode DMDataset::FindString(std::uint32_t tag, std::string& value) const {
    DcmElement* element = nullptr;
    if (const auto found = FindElement(tag, element); found != SUCCESS)
        return found;
    if (element->getLength() == 0)
        return DMDicomErrorCode::NO_VALUE;
    // An archive that does not know an attribute may have stored it as "unknown".
    if (!element->isaString() && !(element->getVR() == EVR_UN && DcmTag(KeyOf(tag)).getVR().isaString()))
        return DMDicomErrorCode::VR_MISMATCH;
    const auto text = ReadText(*content, *element);
    if (!text)
        return DMDicomErrorCode::ILLEGAL_CALL;
    const auto unpadded = WithoutTrailingSpaces(*text);
    if (unpadded.empty())
        return DMDicomErrorCode::NO_VALUE;
    value = CutValues(unpadded, GetMaximalLength(*element));
    return SUCCESS;
}

DMErrorCode DMDataset::FindWordArray(std::uint32_t tag, std::span<const std::uint16_t>& words) const {
    DcmElement* element = nullptr;
    if (const auto found = FindElement(tag, element); found != SUCCESS)
        return found;
    const std::size_t bytes = element->getLength();
    if (bytes == 0)
        return DMDicomErrorCode::NO_VALUE;
    Uint16* first = nullptr;
    Sint16* firstSigned = nullptr;
    Uint8* firstByte = nullptr;
    if (element->getUint16Array(first).bad()) {
        if (element->getSint16Array(firstSigned).good())
            first = reinterpret_cast<Uint16*>(firstSigned);
        else if (element->getUint8Array(firstByte).good())
            first = reinterpret_cast<Uint16*>(firstByte);
        else
            return DMDicomErrorCode::ILLEGAL_CALL;
    }
    if (!first)
        return DMDicomErrorCode::ILLEGAL_CALL;
    words = {first, bytes / sizeof(Uint16)};
    return SUCCESS;
}

DMErrorCode DMDataset::FindPixelData(std::span<const std::uint16_t>& words) const {
    return FindWordArray(tag::PixelData, words);
}

DMErrorCode DMDataset::FindUint16OrDefault(std::uint32_t tag, std::uint16_t& value, std::uint16_t defaultValue) const {
    value = defaultValue;
    return FindUint16(tag, value);
}

DMErrorCode DMDataset::FindStringOrDefault(std::uint32_t tag, std::string& value, std::string_view defaultValue) const {
    value = defaultValue;
    return FindString(tag, value);
}

std::uint16_t DMDataset::GetUint16(std::uint32_t tag) const {
    std::uint16_t value = 0;
    if (FindUint16(tag, value) != SUCCESS)
        ThrowTagError(tag);
    return value;
}

std::span<const std::uint16_t> DMDataset::GetPixelData() const {
    std::span<const std::uint16_t> words;
    if (FindPixelData(words) != SUCCESS)
        ThrowTagError(tag::PixelData);
    return words;
}

DMErrorCode DMDataset::FindAnyValue(std::uint32_t tag, std::string& text) const {
    if (DMDicomDictionary::GetValueRepresentation(tag) == DMValueRepresentation::SQ) {
        const auto found = GetSequenceItemString(tag::ViewCodeSequence, tag::CodeMeaning, text);
        return found == DMDicomErrorCode::END_OF_SEQUENCE ? DMDicomErrorCode::NO_VALUE : found;
    }
    DcmElement* element = nullptr;
    if (const auto found = FindElement(tag, element); found != SUCCESS)
        return found;
    const auto number = GetNumberText(*element);
    if (!number)
        return FindString(tag, text);
    text = *number;
    return SUCCESS;
}

DMErrorCode DMDataset::GetValueString(std::uint32_t tag, std::string& text) const {
    text.clear();
    const auto found = FindAnyValue(tag, text);
    if (found != SUCCESS && found != DMDicomErrorCode::TAG_NOT_FOUND && found != DMDicomErrorCode::NO_VALUE)
        ThrowTagError(tag);
    return found;
}

std::optional<std::string> DMDataset::FindValue(std::uint32_t tag) const {
    std::string text;
    return GetValueString(tag, text) == DMDicomErrorCode::TAG_NOT_FOUND ? std::nullopt : std::optional(text);
}

void DMDataset::SetValue(std::uint32_t tag, std::string_view text) {
    const DcmTag key(KeyOf(tag));
    if (!content || !CanHold(key.getVR(), text))
        ThrowTagError(tag);
    if (tag == tag::SpecificCharacterSet)
        return SetCharacterSet(*content, std::string(text));
    const auto encoded = EncodeTextFor(*content, text);
    if (!encoded || content->putAndInsertString(key, encoded->c_str()).bad())
        ThrowTagError(tag);
    NoteGroupUse(tag);
}

void DMDataset::SetUint16(std::uint32_t tag, std::uint16_t value) {
    if (!content || content->putAndInsertUint16(KeyOf(tag), value).bad())
        ThrowTagError(tag);
}

DMErrorCode DMDataset::RemoveTag(std::uint32_t tag) {
    if (const auto found = ContainsTag(tag); found != SUCCESS)
        return found;
    return content->findAndDeleteElement(KeyOf(tag)).good() ? SUCCESS : DMDicomErrorCode::ILLEGAL_CALL;
}

void DMDataset::DeclareCharacterSet(const std::string& characterSet) {
    if (content && FindValue(tag::SpecificCharacterSet).value_or("").empty())
        content->putAndInsertString(DCM_SpecificCharacterSet, characterSet.c_str());
}

DMErrorCode DMDataset::ContainsTag(std::uint32_t tag) const {
    DcmElement* element = nullptr;
    return Search(content, tag, element);
}

DMErrorCode DMDataset::GetTagAt(std::size_t index, std::uint32_t& tag) const {
    if (!content)
        return DMDicomErrorCode::NO_DATASET;
    auto* element = index < content->card() ? content->getElement(index) : nullptr;
    if (!element)
        return DMDicomErrorCode::NO_VALUE;
    tag = std::uint32_t(element->getGTag()) << 16 | element->getETag();
    return SUCCESS;
}

DMErrorCode DMDataset::GetSequenceItem(std::uint32_t sequenceTag, std::size_t index, DMDataset& view) const {
    DcmElement* element = nullptr;
    if (const auto found = FindElement(sequenceTag, element); found != SUCCESS)
        return found;
    auto* sequence = dynamic_cast<DcmSequenceOfItems*>(element);
    if (!sequence)
        return DMDicomErrorCode::VR_MISMATCH;
    if (index >= sequence->card())
        return DMDicomErrorCode::END_OF_SEQUENCE;
    // Going on from the item before keeps a walk through the long sequence of a DICOMDIR fast. The view may be a
    // left-over of a data set that is gone: its pointers are only compared.
    DcmObject* item = nullptr;
    if (view.sequence == sequence && view.itemIndex + 1 == index)
        item = sequence->nextInContainer(view.content);
    view.owned.reset();
    view.content = item ? static_cast<DcmItem*>(item) : sequence->getItem(index);
    view.sequence = sequence;
    view.itemIndex = index;
    return SUCCESS;
}

void DMDataset::AddSequenceItem(std::uint32_t sequenceTag, const DMDataset& item) {
    const DcmTag key(KeyOf(sequenceTag));
    if (!content || !item.content || key.getEVR() != EVR_SQ)
        ThrowTagError(sequenceTag);
    auto copy = CopyItemFor(*content, *item.content);
    if (content->insertSequenceItem(key, copy.get()).bad())
        ThrowTagError(sequenceTag);
    static_cast<void>(copy.release()); // the sequence has it now
}

DMErrorCode DMDataset::GetSequenceItemString(std::uint32_t sequenceTag, std::uint32_t tag, std::string& text) const {
    text.clear();
    DMDataset item;
    const auto found = GetSequenceItem(sequenceTag, 0, item);
    return found == SUCCESS ? item.FindString(tag, text) : found;
}

DMErrorCode DMDataset::SetSequenceItemString(std::uint32_t sequenceTag, std::uint32_t tag, std::string_view text) {
    DMDataset item;
    const auto found = GetSequenceItem(sequenceTag, 0, item);
    if (found == SUCCESS) {
        item.SetValue(tag, text);
    } else {
        DMDataset newItem;
        newItem.SetValue(tag, text);
        AddSequenceItem(sequenceTag, newItem);
    }
    return found;
}

DMErrorCode DMDataset::GetAttribute(DMDicomAttribute& attribute) const {
    if (attribute.GetTag() == 0)
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Dicom tag not valid.\n");
    std::string text;
    const auto found = GetValueString(attribute.GetTag(), text);
    attribute.SetValue(text);
    return found;
}

DMErrorCode DMDataset::PutAttribute(const DMDicomAttribute& attribute) {
    if (DMDicomDictionary::GetValueRepresentation(attribute.GetTag()) == DMValueRepresentation::SQ)
        return DMDicomErrorCode::TAG_ERROR;
    SetValue(attribute.GetTag(), attribute.GetValue());
    return SUCCESS;
}

DMErrorCode DMDataset::MergeAttribute(const DMDicomAttribute& attribute) {
    DMDicomAttribute present(attribute.GetTag());
    return GetAttribute(present) == SUCCESS ? DMBasicErrorCode::FUNCTION_FAILED : PutAttribute(attribute);
}

void DMDataset::NoteGroupUse(std::uint32_t tag) {
    usesGroup2E15 |= tag >> 16 == 0x2E15;
    usesGroup2E17 |= tag >> 16 == 0x2E17;
}

void DMDataset::PutPrivateCreators() {
    if (usesGroup2E15)
        SetValue(tag::PrivateCreator2E15, "VELTO01");
    if (usesGroup2E17)
        SetValue(tag::PrivateCreator2E17, "VELTO02");
}

void DMDataset::PutAllPrivateCreators() {
    usesGroup2E15 = usesGroup2E17 = true;
    PutPrivateCreators();
}

bool DMDataset::RemovePrivateTags() {
    std::vector<std::uint32_t> tags;
    std::uint32_t tag = 0;
    for (std::size_t index = 0; GetTagAt(index, tag) == SUCCESS; ++index)
        if ((tag >> 16) % 2 == 1)
            tags.push_back(tag);
    for (const auto privateTag : tags)
        RemoveTag(privateTag);
    usesGroup2E15 = usesGroup2E17 = false;
    return !tags.empty();
}

void DMDataset::SaveToFile(const std::string& path) const {
    if (!owned)
        throw DMException(DMDicomErrorCode::NO_DATASET, path);
    // Compressed pixels can only be written as they are.
    const bool isPlain = owned->canWriteXfer(EXS_LittleEndianImplicit);
    ThrowDicomConditionError(WriteDicomFile(*owned, path, isPlain ? EXS_LittleEndianImplicit : owned->getCurrentXfer()),
                             path);
}

int DMDataset::GetLevelFromText(std::uint32_t tag) const {
    constexpr std::pair<std::string_view, int> levels[] = {
        {"PATIENT", level::Patient}, {"STUDY", level::Study},          {"SERIES", level::Series},
        {"IMAGE", level::Image},     {"KEY OBJECT DOC", level::Image}, {"SR DOCUMENT", level::Image},
        {"ENCAP DOC", level::Image},
    };
    std::string text;
    FindString(tag, text);
    for (const auto& [name, number] : levels)
        if (text.starts_with(name))
            return number;
    return -1;
}
