#include "StudyDataModel/Workflows/DMDeleteWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/Images/DMImage.h"

namespace {

const DMImage& CheckImage(const DMDicomTreeElement& element) {
    if (element.GetLevel() != level::Image)
        throw DMException(DMBasicErrorCode::POINTER_INVALID,
                          "Illegal operation,Data to set is an patient,study or series.\n");
    return ToImage(element, "LoadImageWorkflow");
}

} // namespace

DMDeleteWorkflow::DMDeleteWorkflow(DMQueryProfile profile, const DMDicomTreeElement& element)
    : DMPACSWorkflow(std::move(profile)), image(CheckImage(element)) {}

void DMDeleteWorkflow::DoWork(DMDicomMessenger&) {
    Connect(DicomCommandKind::Delete);
    DMDataset request;
    image.PutInto(request);
    try {
        facade.NAction(image.sopInstanceUid, &request);
    } catch (const DMException& exception) {
        if (IsCancelled())
            throw;
        LogException(LogLevel::Error, exception);
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Failed To Delete Image\n" + exception.GetDescription());
    }
}
