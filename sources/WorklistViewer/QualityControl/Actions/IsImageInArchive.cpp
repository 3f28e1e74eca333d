#include "WorklistViewer/QualityControl/Actions/IsImageInArchive.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Searches/DMSearchFilter.h"
#include "WorklistViewer/QualityControl/Actions/DMQCActionEdit.h"

namespace {

bool IsFound(std::vector<DMDicomAttribute> criteria, const DMDicomAttribute& uid, const DMArchiveLocation& location) {
    DMDicomTreeElement found(level::WorkList);
    criteria.insert(criteria.end(), {uid, DMDicomAttribute(tag::QueryRetrieveLevel, "IMAGE")});
    DMQCActionEdit::FlatQueryAndWait(found, {tag::SOPInstanceUID}, location, DMSearchFilter("", criteria));
    return std::ranges::any_of(found.GetChildren(), [&](const auto& image) {
        return GetStoredValue(*image, tag::SOPInstanceUID) == uid.GetValue();
    });
}

} // namespace

DMDicomAttributesContainer GetImageKeys(const DMDicomTreeElement& image) {
    DMDicomAttributesContainer keys;
    for (const auto tag : {tag::StudyInstanceUID, tag::SeriesInstanceUID, tag::SOPInstanceUID})
        keys.SetAttributeValue(tag, GetStoredValue(image, tag));
    return keys;
}

bool IsImageInArchive(const DMDicomAttributesContainer& keys, const DMArchiveLocation& location) {
    const DMDicomAttribute& uid = *keys.FindAttribute(tag::SOPInstanceUID);
    if (IsFound({*keys.FindAttribute(tag::StudyInstanceUID), *keys.FindAttribute(tag::SeriesInstanceUID)}, uid,
                location))
        return true;
    try { // it may lie in another study
        return IsFound({}, uid, location);
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() == DMDicomErrorCode::USER_CANCELLED)
            throw;
        return false; // many archives look in one series only
    }
}
