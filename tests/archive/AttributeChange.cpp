#include "archive/AttributeChange.h"

#include "archive/PrivateAttributes.h"

namespace archive {

namespace {

const DcmTagKey studyAttributes[] = {DCM_StudyInstanceUID, DCM_StudyID,          DCM_StudyDate,
                                     DCM_StudyTime,        DCM_AccessionNumber,  DCM_ReferringPhysicianName,
                                     DCM_StudyDescription, attribute::Diagnosed, attribute::StudyType};

bool IsAscii(const std::string& text) {
    return std::ranges::all_of(text, [](char c) { return static_cast<unsigned char>(c) < 0x80; });
}

} // namespace

Record ChangesIn(const Record& request) {
    auto changes = request;
    std::erase_if(changes.values, [](const auto& value) {
        const auto& tag = value.first;
        const bool isPrivateCreator = tag.getGroup() % 2 == 1 && tag.getElement() < 0x1000;
        return isPrivateCreator || tag == DCM_SpecificCharacterSet || tag == DCM_QueryRetrieveLevel ||
               tag == DCM_StudyInstanceUID || tag == DCM_SeriesInstanceUID || tag == DCM_SOPInstanceUID;
    });
    return changes;
}

bool Apply(const Record& changes, DcmDataset& object) {
    const bool isAscii = std::ranges::all_of(changes.values, [](const auto& value) { return IsAscii(value.second); });
    if (!isAscii && object.convertToUTF8().bad())
        return false;
    WriteRecord(changes, object);
    PutPrivateCreators(object);
    return true;
}

Record PatientPart(const Record& record) {
    Record part;
    for (const auto& [tag, value] : record.values)
        if (tag.getGroup() == 0x0010 || tag.getGroup() == 0x0038) // the patient, and where he is
            part.values[tag] = value;
    return part;
}

Record StudyPart(const Record& record) {
    Record part;
    for (const auto& tag : studyAttributes)
        if (record.values.contains(tag))
            part.values[tag] = record.Value(tag);
    return part;
}

} // namespace archive
