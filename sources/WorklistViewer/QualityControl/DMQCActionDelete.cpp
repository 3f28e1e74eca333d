#include "WorklistViewer/QualityControl/DMQCActionDelete.h"

#include "DicomDataModel/DicomTags.h"
#include "LumedraDataModel/DMLumedraWorkflow.h"
#include "LumedraDataModel/Settings/DMPACSProfile.h"
#include "LumedraInfrastructure/DMException.h"
#include "Platform/TextIds.h"
#include "WorklistViewer/QualityControl/DMQCActionEdit.h"
#include "WorklistViewer/QualityControl/IsImageInArchive.h"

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

DMQCAction::Images DMQCActionDelete::PrepareImageList() {
    if (GetLevel() != level::Patient)
        return GetSources();
    const auto study = GetStoredValue(GetFirstSource(), tag::StudyInstanceUID);
    if (study.empty())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Image has no study instance UID.\n");
    DMSearchFilter filter("TempSearchFilter", {DMDicomAttribute(tag::StudyInstanceUID, study)}, false);
    DMArchiveLocation location(GetArchiveLocation());
    const DMPACSProfile profile("tempPacsProfile", &location, &filter, nullptr,
                                DMSelectionFilter(SelectionType::Element), false, true, false);
    DMQCActionEdit::QueryElementAndWait(patientImages, profile);
    sources.clear();
    for (auto* image : patientImages.GetImages())
        sources.emplace_back(dynamic_cast<DMImage*>(image));
    if (sources.empty())
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "No images found.\n");
    return GetSources();
}

void DMQCActionDelete::RunTransaction() {
    auto* image = sources.back().Get();
    if (!image)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Image to delete is invalid.\n");
    const auto uid = GetStoredValue(*image, tag::SOPInstanceUID);
    const auto& location = GetArchiveLocation();
    std::string response;
    const auto observer = std::make_shared<DMLumedraDocObserver>();
    const int status = DMLumedraWorkflow(observer).QCDeleteImage(*image, location, response);
    observer->WaitWhileRunning();
    const bool isStillThere = IsImageInArchive(uid, location);
    failedTransactionCount += isStillThere ? 1 : 0;
    AddToLog(isStillThere ? text::ImageNotDeleted : text::DeleteImageRequest, {uid, location.GetName()});
    AddToLog(text::ModifyPatientRequest,
             {GetStoredValue(*image, tag::PatientName), GetStoredValue(*image, tag::PatientID)});
    SetResult(status, response);
    sources.pop_back();
}
