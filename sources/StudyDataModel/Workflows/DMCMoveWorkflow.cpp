#include "StudyDataModel/Workflows/DMCMoveWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/Workflows/ArchiveExperience.h"
#include "StudyDataModel/Workflows/DMCMoveObserver.h"

using namespace std::chrono_literals;

namespace {

constexpr auto lateImageTime = 10s; // some archives answer before they have sent the image

} // namespace

DMCMoveWorkflow::DMCMoveWorkflow(DMQueryProfile profile, const DMDicomTreeElement& element)
    : DMPACSWorkflow(std::move(profile)), image(ToImage(element, "CMoveWorkflow")) {}

void DMCMoveWorkflow::DoWork(DMDicomMessenger& messenger) {
    const std::string& destination = dynamic_cast<DMMessengerCMove&>(messenger).destinationAeTitle;
    Connect(DicomCommandKind::Move);
    try {
        if (!MoveImage(facade, image, destination))
            throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                              "The archive did not find every image under the patient ID " + image.patientId +
                                  ". Refresh the work list: they may belong to somebody else by now. If they are this "
                                  "patient's and came under another ID, they get his by \"Quality Control > Edit > "
                                  "Patient\", or in the archive itself. Then copy them again.");
    } catch (const DMException& exception) {
        if (exception.GetErrorCode() != DMDicomErrorCode::COMMAND_FAILED)
            throw;
        throw DMException(DMDicomErrorCode::COMMAND_FAILED,
                          "The archive could not send images to " + destination +
                              ". It has to know the address of this AE title, which must run and have room.\n" +
                              exception.GetDescription());
    }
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
                                                          const DMArchiveLocation& archive,
                                                          const std::stop_token& stop) {
    CheckImagesCanCome();
    const std::string aeTitle = GetLocalAeTitle();
    const std::string advice = ArchiveExperience::Instance().HasSentImages(archive)
                                   ? ""
                                   : " Its entry for AE title " + aeTitle + " must be this machine, port " +
                                         std::to_string(GetListenPort()) +
                                         ". It may also be unable to send its images uncompressed.";
    DMCMoveObserver observer;
    const auto registration =
        DMDicomTasking::Instance().ExpectImage(image.sopInstanceUid, observer, image.studyInstanceUid, image.patientId);
    try {
        MoveImage(facade, image, aeTitle);
    } catch (const DMException& exception) {
        if (auto dataset = observer.WaitForImage(0s, stop)) { // it came all the same
            LogException(LogLevel::Warn, exception);
            return dataset;
        }
        if (exception.GetErrorCode() != DMDicomErrorCode::COMMAND_FAILED)
            throw;
        throw DMException(DMDicomErrorCode::COMMAND_FAILED,
                          "The archive did not send the image." + advice + "\n" + exception.GetDescription());
    }
    if (auto dataset = observer.WaitForImage(lateImageTime, stop))
        return dataset;
    throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                      "The archive says that it has sent the image, but nothing came." + advice);
}
