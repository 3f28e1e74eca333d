#include "archive/Objects/AttributeChange.h"

#include "archive/Objects/PrivateAttributes.h"

namespace archive {

namespace {

const DcmTagKey identity[] = {DCM_PatientID, DCM_PatientName, DCM_PatientBirthDate, DCM_PatientSex};
const DcmTagKey studyAttributes[] = {DCM_StudyInstanceUID, DCM_StudyID,          DCM_StudyDate,
                                     DCM_StudyTime,        DCM_AccessionNumber,  DCM_ReferringPhysicianName,
                                     DCM_StudyDescription, attribute::Diagnosed, attribute::StudyType};

Record Select(const Record& record, std::span<const DcmTagKey> tags) {
    Record part;
    for (const auto& tag : tags)
        if (record.values.contains(tag))
            part.values[tag] = record.Value(tag);
    return part;
}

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
    return Select(record, identity);
}

Record StudyPart(const Record& record) {
    return Select(record, studyAttributes);
}

} // namespace archive
