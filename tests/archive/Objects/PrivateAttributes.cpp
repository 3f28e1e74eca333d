#include "archive/Objects/PrivateAttributes.h"

namespace archive {

namespace {

struct PrivateAttribute {
    DcmTagKey tag;
    DcmEVR representation;
    const char* name;
};

const PrivateAttribute privateAttributes[] = {
    {attribute::MaximumMatches, EVR_US, "MaximumNumberOfMatches"},
    {attribute::Diagnosed, EVR_ST, "Diagnosed"},
    {attribute::StudyType, EVR_ST, "StudyType"},
    {attribute::Annotations, EVR_ST, "Annotations"},
    {attribute::Transformations, EVR_ST, "Transformations"},
    {attribute::Calibration, EVR_ST, "Calibration"},
    {attribute::DiskNumber, EVR_US, "DiskNumber"},
    {attribute::FileName, EVR_ST, "FileName"},
    {attribute::Archived, EVR_ST, "Archived"},
    {attribute::Feedback, EVR_SQ, "FeedbackSequence"},
    {attribute::FeedbackStep, EVR_CS, "FeedbackItemName"},
    {attribute::FeedbackDescription, EVR_LT, "FeedbackItemDescription"},
    {attribute::FeedbackPercent, EVR_US, "FeedbackItemValue"},
    {attribute::FirstParameter, EVR_LT, "ActionParameter1"},
    {attribute::SecondParameter, EVR_LT, "ActionParameter2"},
    {attribute::ReceptionDate, EVR_DA, "ReceptionDate"},
    {attribute::ReceptionTime, EVR_TM, "ReceptionTime"},
    {attribute::ImagePlane, EVR_CS, "ImagePlane"},
};

struct PrivateGroup {
    Uint16 group;
    const char* creator;
};

constexpr PrivateGroup privateGroups[] = {{0x2E15, "VELTO01"}, {0x2E17, "VELTO02"}};

bool UsesGroup(DcmItem& item, Uint16 group) {
    for (auto* element = item.nextInContainer(nullptr); element; element = item.nextInContainer(element))
        if (element->getGTag() == group && element->getETag() >= 0x1000)
            return true;
    return false;
}

} // namespace

void RegisterPrivateAttributes() {
    auto& dictionary = dcmDataDict.wrlock();
    for (const auto& [tag, representation, name] : privateAttributes)
        dictionary.addEntry(new DcmDictEntry(tag.getGroup(), tag.getElement(), DcmVR(representation), name, 1, 1,
                                             "VELTO", OFTrue, nullptr));
    dcmDataDict.wrunlock();
}

void PutPrivateCreators(DcmItem& item) {
    for (const auto& [group, creator] : privateGroups)
        if (UsesGroup(item, group))
            item.putAndInsertString(DcmTag(group, 0x0010, EVR_LO), creator);
}

bool HasPrivateCreators(DcmItem& item) {
    return std::ranges::all_of(privateGroups, [&](const PrivateGroup& reserved) {
        OFString creator;
        item.findAndGetOFString(DcmTagKey(reserved.group, 0x0010), creator);
        return !UsesGroup(item, reserved.group) || creator == reserved.creator;
    });
}

} // namespace archive
