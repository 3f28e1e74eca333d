#include "StudyDataModel/Workflows/DMCMoveWorkflow.h"

#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DMDicomConnectionPool.h"
#include "DicomDataModel/DMDicomTasking.h"
#include "DicomDataModel/DicomTags.h"
#include "LumedraInfrastructure/Log.h"
#include "StudyDataModel/DMImage.h"
#include "StudyDataModel/Workflows/DMCMoveObserver.h"

using namespace std::chrono_literals;

namespace {

constexpr auto lateImageTime = 10s; // some archives answer before they have sent the image

} // namespace

void DMCMoveWorkflow::ReadElement(const DMDicomTreeElement& element) {
    image = ImageIdentifiers(ToImage(element, "CMoveWorkflow"));
}

void DMCMoveWorkflow::DoWork(DMDicomMessenger& messenger) {
    Connect(DicomCommandKind::Move);
    if (!MoveImage(facade, image, dynamic_cast<DMMessengerCMove&>(messenger).destinationAeTitle))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Failed To Copy File");
}

bool DMCMoveWorkflow::MoveImage(DMDicomCommandFacade& facade, const ImageIdentifiers& image,
                                const std::string& destinationAeTitle) {
    if (image.seriesInstanceUid.empty())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Wrong Series Instance UID");
    if (image.studyInstanceUid.empty())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Wrong StudyInstanceUID");
    DMDataset request;
    image.PutInto(request);
    request.SetValue(tag::PatientID, image.patientId); // else some archives find nothing, and call that a success
    facade.CMove(request, destinationAeTitle);
    return facade.GetResponseCount() != 0;
}

std::unique_ptr<DMDataset> DMCMoveWorkflow::RetrieveImage(DMDicomCommandFacade& facade, const ImageIdentifiers& image,
                                                          const std::stop_token& stop) {
    DMCMoveObserver observer;
    const auto registration = DMDicomTasking::Instance().ExpectImage(image.sopInstanceUid, observer);
    try {
        if (!MoveImage(facade, image, DMDicomConnectionPool::Instance().GetLocalAeTitle()))
            throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Cannot retrieve image, check archive location");
    } catch (const DMException& exception) {
        if (auto dataset = observer.WaitForImage(0s, stop)) { // it came all the same
            LogException(LogLevel::Warn, exception);
            return dataset;
        }
        throw;
    }
    return observer.WaitForImage(lateImageTime, stop);
}
