#include "DicomDataModel/DMDicomScpCommand.h"

#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DMDicomMessenger.h"
#include "DicomDataModel/DMDicomObserver.h"
#include "DicomDataModel/DMDicomTaskSCP.h"
#include "DicomDataModel/DicomErrors.h"
#include "DicomDataModel/DicomMessage.h"
#include "LumedraInfrastructure/Log.h"

#include <dcmtk/dcmdata/dctk.h>
#include <dcmtk/dcmnet/dimse.h>
#include <dcmtk/ofstd/ofstd.h>

using namespace std::chrono_literals;

namespace {

constexpr auto patience = 5ms; // for the next message: most peers send it at once
constexpr auto datasetTime = 60s;

} // namespace

DMDicomScpCommand::DMDicomScpCommand(DMDicomTaskSCP& service, std::shared_ptr<DMDicomAssociation> association)
    : service(service), association(std::move(association)) {}

DMDicomScpCommand::~DMDicomScpCommand() {
    if (association != nullptr)
        association->EndIncoming(false);
}

void DMDicomScpCommand::Execute(DMDicomMessenger& messenger) {
    for (;;) {
        DicomMessage message;
        association->ExpectMessage();
        const OFCondition condition = ReceiveMessage(*association, patience, message);
        if (condition.good()) {
            Answer(message, messenger);
            association->Touch();
        } else if (condition != DIMSE_NODATAAVAILABLE || association->IsCancelled() || association->IsForgotten()) {
            association->EndIncoming(condition == DUL_PEERREQUESTEDRELEASE);
            return;
        } else {
            return service.WaitForMessage(std::move(association));
        }
    }
}

void DMDicomScpCommand::Answer(const DicomMessage& message, DMDicomMessenger& messenger) {
    switch (message.command) {
    case DIMSE_C_STORE_RQ:
        return AnswerStore(message, messenger);
    case DIMSE_C_ECHO_RQ:
        return AnswerEcho(message);
    case DIMSE_C_CANCEL_RQ:
        return; // whatever it means is done already
    default:
        ThrowDicomConditionError(DIMSE_BADCOMMANDTYPE, "Invalid Dicom Command");
    }
}

void DMDicomScpCommand::AnswerStore(const DicomMessage& message, DMDicomMessenger& messenger) {
    const std::uint16_t status = TakeImage(message, messenger);
    T_DIMSE_C_StoreRQ request{};
    request.MessageID = message.messageId;
    OFStandard::strlcpy(request.AffectedSOPClassUID, message.sopClassUid.c_str(), sizeof request.AffectedSOPClassUID);
    OFStandard::strlcpy(request.AffectedSOPInstanceUID, message.sopInstanceUid.c_str(),
                        sizeof request.AffectedSOPInstanceUID);
    T_DIMSE_C_StoreRSP response{};
    response.DimseStatus = status;
    ThrowDicomConditionError(DIMSE_sendStoreResponse(&association->GetAssociation(), message.presentationContextId,
                                                     &request, &response, nullptr),
                             "Store Operation failed");
}

// The sender is told the truth, and only once the image is where it belongs.
std::uint16_t DMDicomScpCommand::TakeImage(const DicomMessage& message, DMDicomMessenger& messenger) {
    const bool isExpected = service.IsExpected(message.sopInstanceUid);
    std::unique_ptr<DcmDataset> dataset;
    const OFCondition condition =
        isExpected ? ReceiveDataset(*association, datasetTime, dataset) : SkipDataset(*association, datasetTime);
    if (association->IsCancelled())
        throw DMException(DMDicomErrorCode::USER_CANCELLED, "");
    if (condition.module() == OFM_dcmnet) // not even received as a whole
        ThrowDicomConditionError(condition, "Store Operation failed");
    if (!isExpected)
        return STATUS_STORE_Refused_NotAuthorized;
    if (condition.bad()) {
        LogTrace(LogLevel::Error, "Store Operation failed");
        return STATUS_STORE_Error_CannotUnderstand;
    }
    const bool isTaken = messenger.GetObserver().Finish(std::make_unique<DMDataset>(std::move(dataset)));
    return isTaken ? STATUS_STORE_Success : STATUS_STORE_Refused_NotAuthorized;
}

void DMDicomScpCommand::AnswerEcho(const DicomMessage& message) {
    T_DIMSE_C_EchoRQ request{};
    request.MessageID = message.messageId;
    OFStandard::strlcpy(request.AffectedSOPClassUID, message.sopClassUid.c_str(), sizeof request.AffectedSOPClassUID);
    ThrowDicomConditionError(DIMSE_sendEchoResponse(&association->GetAssociation(), message.presentationContextId,
                                                    &request, STATUS_Success, nullptr),
                             "Echo Operation failed");
}
