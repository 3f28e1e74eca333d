#include "archive/Objects/Record.h"

#include "archive/Objects/PrivateAttributes.h"

#include <dcmtk/dcmdata/dcspchrs.h>

namespace archive {

namespace {

bool IsBinary(DcmEVR representation) {
    constexpr DcmEVR binary[] = {EVR_OB, EVR_OW, EVR_OF, EVR_OD, EVR_OL,        EVR_OV,
                                 EVR_UN, EVR_ox, EVR_px, EVR_lt, EVR_PixelData, EVR_OverlayData};
    return std::ranges::find(binary, representation) != std::end(binary);
}

// Some sets, such as the Japanese ones, the toolkit cannot convert here. Text in them stays as it is all the way.
bool CanConvert(const std::string& characterSet) {
    return DcmSpecificCharacterSet().selectCharacterSet(characterSet.c_str()).good();
}

Record ReadItem(DcmItem& item) {
    Record record;
    for (auto* object = item.nextInContainer(nullptr); object; object = item.nextInContainer(object)) {
        const DcmTagKey tag = object->getTag();
        if (auto* sequence = dynamic_cast<DcmSequenceOfItems*>(object)) {
            auto& items = record.sequences[tag];
            for (unsigned long i = 0; i < sequence->card(); ++i)
                items.push_back(ReadItem(*sequence->getItem(i)));
        } else if (auto* element = dynamic_cast<DcmElement*>(object); element && !IsBinary(element->ident())) {
            OFString value;
            element->getOFStringArray(value);
            record.values[tag] = value.c_str();
        }
    }
    return record;
}

} // namespace

const std::string& Record::Value(const DcmTagKey& tag) const {
    static const std::string nothing;
    const auto value = values.find(tag);
    return value == values.end() ? nothing : value->second;
}

Record ReadRecord(DcmDataset& data) {
    OFString characterSet;
    data.findAndGetOFStringArray(DCM_SpecificCharacterSet, characterSet);
    data.convertToUTF8();
    auto record = ReadItem(data);
    record.values.erase(DCM_SpecificCharacterSet);
    if (!characterSet.empty())
        record.values[DCM_SpecificCharacterSet] = characterSet.c_str();
    return record;
}

void WriteRecord(const Record& record, DcmItem& item) {
    for (const auto& [tag, value] : record.values)
        item.putAndInsertString(tag, value.c_str());
    for (const auto& [tag, items] : record.sequences) {
        item.insertEmptyElement(tag);
        for (std::size_t i = 0; i < items.size(); ++i) {
            DcmItem* added = nullptr;
            if (item.findOrCreateSequenceItem(tag, added, static_cast<long>(i)).good())
                WriteRecord(items[i], *added);
        }
    }
}

std::unique_ptr<DcmDataset> MakeDataset(const Record& record) {
    auto data = std::make_unique<DcmDataset>();
    WriteRecord(record, *data);
    const auto characterSet = record.Value(DCM_SpecificCharacterSet);
    if (characterSet.empty()) {
        data->findAndDeleteElement(DCM_SpecificCharacterSet);
    } else if (CanConvert(characterSet)) {
        data->putAndInsertString(DCM_SpecificCharacterSet, "ISO_IR 192");
        data->convertCharacterSet(characterSet.c_str());
    }
    PutPrivateCreators(*data);
    return data;
}

} // namespace archive
