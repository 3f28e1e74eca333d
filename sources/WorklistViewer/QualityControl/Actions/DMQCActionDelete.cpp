#include "WorklistViewer/QualityControl/Actions/DMQCActionDelete.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Texts/TextIds.h"
#include "WorklistViewer/QualityControl/Actions/IsImageInArchive.h"
#include "WorklistViewer/QualityControl/Actions/WaitForArchive.h"

DMQCActionDelete::DMQCActionDelete(const std::string& description, const DMArchiveLocation& location, DMImage& image,
                                   int level)
    : DMQCAction(description, location, image, level) {
    needsExpert = true;
    DMQCActionDelete::SetHint(1, false);
}

DMQCActionDelete::DMQCActionDelete(const std::string& description, const DMArchiveLocation& location,
                                   const Images& images)
    : DMQCAction(description, location, images) {
    needsExpert = true;
    DMQCActionDelete::SetHint(1, false);
}

void DMQCActionDelete::SetHint(int /*targetLevel*/, bool /*newPatient*/) {
    switch (GetLevel()) {
    case level::Image:
        return LoadHint(20046);
    case level::Series:
        return LoadHint(20048);
    case level::Study:
        return LoadHint(20049);
    case level::Patient:
        return LoadHint(20047);
    default:
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "QC level out of range.\n");
    }
}

void DMQCActionDelete::RunTransaction() {
    auto* image = sources.back().Get();
    if (!image)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Image to delete is invalid.\n");
    const auto keys = GetImageKeys(*image);
    const auto uid = GetStoredValue(*image, tag::SOPInstanceUID);
    const auto name = GetStoredValue(*image, tag::PatientName);
    const auto patientId = GetStoredValue(*image, tag::PatientID);
    const auto& location = GetArchiveLocation();
    AddToLog(text::DeleteImageRequest, {uid, location.GetName()});
    const std::string reason = DeleteImage(*image);
    if (IsImageInArchive(keys, location)) {
        ++failedTransactionCount;
        refusal = reason;
        logText.clear();
        AddToLog(text::ImageNotDeleted, {uid, location.GetName()});
    }
    AddToLog(text::ModifyPatientRequest, {name, patientId});
    SetResult(0, DMLumedraWorkflow::deletedImageResponse);
    sources.pop_back();
}

// Whether it has gone, a search tells better than the archive's answer.
std::string DMQCActionDelete::DeleteImage(DMImage& image) {
    std::string response;
    try {
        WaitForArchive(
            [&](DMLumedraWorkflow& workflow) { workflow.QCDeleteImage(image, GetArchiveLocation(), response); });
        return "";
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() == DMDicomErrorCode::USER_CANCELLED)
            throw;
        return exception.GetDescription();
    }
}
