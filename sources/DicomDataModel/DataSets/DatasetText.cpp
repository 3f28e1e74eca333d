#include "DicomDataModel/DataSets/DatasetText.h"

#include "DicomDataModel/DataSets/CharacterSet.h"

#include <dcmtk/dcmdata/dcdeftag.h>
#include <dcmtk/dcmdata/dcelem.h>
#include <dcmtk/dcmdata/dcitem.h>

#include <sstream>
#include <vector>

namespace {

constexpr const char* latin1 = "ISO_IR 100";
constexpr const char* utf8 = "ISO_IR 192";

std::optional<std::string_view> GetBytes(DcmElement& element) {
    char* text = nullptr;
    Uint8* bytes = nullptr; // of an element whose representation its writer did not know
    Uint32 length = element.getLength();
    if (element.getString(text, length).bad() && element.getUint8Array(bytes).bad())
        return std::nullopt;
    const char* begin = text ? text : reinterpret_cast<const char*>(bytes);
    const std::string_view all(begin ? begin : "", begin ? length : 0);
    return all.substr(0, all.find('\0')); // some writers pad with zeros
}

// An item without a character set of its own uses that of the item or data set around it.
DcmItem& GetDeclaringItem(DcmItem& item) {
    DcmItem* declaring = &item;
    while (!declaring->tagExists(DCM_SpecificCharacterSet) && declaring->getParentItem())
        declaring = declaring->getParentItem();
    return *declaring;
}

std::string GetCharacterSet(DcmItem& item) {
    OFString characterSet;
    GetDeclaringItem(item).findAndGetOFStringArray(DCM_SpecificCharacterSet, characterSet);
    return characterSet.c_str();
}

void DeclareCharacterSet(DcmItem& item, const std::string& characterSet) {
    if (characterSet.empty())
        item.findAndDeleteElement(DCM_SpecificCharacterSet);
    else
        item.putAndInsertString(DCM_SpecificCharacterSet, characterSet.c_str());
}

// All elements with text in the item's character set.
void CollectTexts(DcmItem& item, std::vector<DcmElement*>& texts) {
    for (DcmObject* object = nullptr; (object = item.nextInContainer(object));) {
        auto& element = static_cast<DcmElement&>(*object);
        if (element.isaString()) {
            texts.push_back(&element);
        } else if (element.ident() == EVR_SQ) {
            for (DcmObject* inner = nullptr; (inner = element.nextInContainer(inner));)
                if (auto& innerItem = static_cast<DcmItem&>(*inner); !innerItem.tagExists(DCM_SpecificCharacterSet))
                    CollectTexts(innerItem, texts);
        }
    }
}

// Either all texts change or none does, when one does not fit.
bool Recode(DcmItem& item, const std::string& characterSet) {
    const std::string previous = GetCharacterSet(item);
    std::vector<DcmElement*> texts;
    CollectTexts(item, texts);
    std::vector<std::pair<DcmElement*, std::string>> changes;
    for (auto* element : texts) {
        const auto bytes = GetBytes(*element);
        const auto encoded = bytes ? EncodeText(DecodeText(*bytes, previous), characterSet) : std::nullopt;
        if (!encoded)
            return false;
        if (*encoded != *bytes)
            changes.emplace_back(element, *encoded);
    }
    for (const auto& [element, encoded] : changes)
        element->putString(encoded.c_str());
    DeclareCharacterSet(item, characterSet);
    return true;
}

} // namespace

std::optional<std::string> ReadText(DcmItem& item, DcmElement& element) {
    const auto bytes = GetBytes(element);
    return bytes ? std::optional(DecodeText(*bytes, GetCharacterSet(item))) : std::nullopt;
}

std::optional<std::string> EncodeTextFor(DcmItem& item, std::string_view text) {
    if (auto encoded = EncodeText(text, GetCharacterSet(item)))
        return encoded;
    for (const char* characterSet : {latin1, utf8})
        if (auto encoded = EncodeText(text, characterSet); encoded && Recode(GetDeclaringItem(item), characterSet))
            return encoded;
    return std::nullopt;
}

void SetCharacterSet(DcmItem& item, const std::string& characterSet) {
    if (!Recode(item, characterSet))
        Recode(item, utf8);
}

std::unique_ptr<DcmItem> CopyItemFor(DcmItem& dataset, DcmItem& item) {
    auto copy = std::make_unique<DcmItem>(item);
    const std::string datasetSet = GetCharacterSet(dataset);
    const std::string itemSet = GetCharacterSet(item);
    DeclareCharacterSet(*copy, itemSet);
    for (const std::string& characterSet : {datasetSet, itemSet, std::string(utf8)})
        if (Recode(*copy, characterSet) &&
            (characterSet == datasetSet || Recode(GetDeclaringItem(dataset), characterSet)))
            break;
    DeclareCharacterSet(*copy, "");
    return copy;
}
