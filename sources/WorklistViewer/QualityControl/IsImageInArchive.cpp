#include "WorklistViewer/QualityControl/IsImageInArchive.h"

#include "DicomDataModel/DicomTags.h"
#include "StudyDataModel/DMSearchFilter.h"
#include "WorklistViewer/QualityControl/DMQCActionEdit.h"

bool IsImageInArchive(const std::string& sopInstanceUid, const DMArchiveLocation& location) {
    DMDicomTreeElement found(level::WorkList);
    const DMSearchFilter filter("", {DMDicomAttribute(tag::SOPInstanceUID, sopInstanceUid),
                                     DMDicomAttribute(tag::QueryRetrieveLevel, "IMAGE")});
    DMQCActionEdit::FlatQueryAndWait(found, {tag::SOPInstanceUID}, location, filter);
    return std::ranges::any_of(found.GetChildren(), [&](const auto& image) {
        return GetStoredValue(*image, tag::SOPInstanceUID) == sopInstanceUid;
    });
}
