#include "DicomDataModel/Storage/DMDicomScpCommand.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "DicomDataModel/Storage/DMDicomTaskSCP.h"
#include "DicomDataModel/Storage/DicomListener.h"
#include "DicomDataModel/Tasks/DMDicomMessenger.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <dcmtk/dcmdata/dctk.h>
#include <dcmtk/dcmnet/dimse.h>
#include <dcmtk/ofstd/ofstd.h>

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto turn = 5ms; // in which the next part of an expected image has mostly come

} // namespace

DMDicomScpCommand::DMDicomScpCommand(DMDicomTaskSCP& service, DicomGuest guest)
    : service(service), guest(std::move(guest)) {}

DMDicomScpCommand::~DMDicomScpCommand() {
    if (guest.association != nullptr)
        guest.association->EndIncoming(false);
}

void DMDicomScpCommand::Execute(DMDicomMessenger& messenger) {
    DMDicomAssociation& association = *guest.association;
    try {
        auto end = Clock::now() + turn;
        do { // at least the packet that has come already: nothing would wake this guest for it once more
            const OFCondition condition =
                ReceiveFragments(association, [&](const DUL_PDV& fragment) { Take(fragment, messenger); });
            if (condition.bad())
                return association.EndIncoming(condition == DUL_PEERREQUESTEDRELEASE);
            if (guest.isExpected) {
                association.NoteExpectedImage();
                end = Clock::now() + turn;
            }
        } while (Clock::now() < end && !association.IsCancelled() &&
                 association.WaitForData(guest.isExpected ? turn : 0ms));
        service.WaitForMessage(std::move(guest));
    } catch (const DMException& exception) {
        LogFaultOfCaller(exception.GetDescription());
    }
}

void DMDicomScpCommand::Take(const DUL_PDV& fragment, DMDicomMessenger& messenger) {
    ThrowDicomConditionError(guest.part.Add(fragment), "Store Operation failed");
    if (guest.part.kind == DUL_DATASETPDV && !guest.isExpected)
        guest.part.data.Clear();
    if (!fragment.lastPDV)
        return;
    if (guest.part.kind == DUL_COMMANDPDV) {
        ThrowDicomConditionError(ReadCommand(*guest.association, guest.part, guest.message), "Invalid Dicom Command");
        guest.part = AnswerCommand();
    } else {
        AnswerStore(messenger);
        guest.part = {};
    }
    guest.association->Touch();
}

// Answers what has to come next, of which there is nothing yet.
DicomPart DMDicomScpCommand::AnswerCommand() {
    guest.isExpected = false;
    switch (guest.message.command) {
    case DIMSE_C_STORE_RQ:
        guest.isExpected = service.IsExpected(guest.message.sopInstanceUid);
        return guest.isExpected ? BeginDataset() : DicomPart{DUL_DATASETPDV};
    case DIMSE_C_ECHO_RQ:
        AnswerEcho();
        return {};
    case DIMSE_C_CANCEL_RQ:
        return {}; // whatever it means is done already
    default:
        ThrowDicomConditionError(DIMSE_BADCOMMANDTYPE, "Invalid Dicom Command");
        return {};
    }
}

void DMDicomScpCommand::AnswerStore(DMDicomMessenger& messenger) {
    const DicomMessage& message = guest.message;
    T_DIMSE_C_StoreRQ request{};
    request.MessageID = message.messageId;
    OFStandard::strlcpy(request.AffectedSOPClassUID, message.sopClassUid.c_str(), sizeof request.AffectedSOPClassUID);
    OFStandard::strlcpy(request.AffectedSOPInstanceUID, message.sopInstanceUid.c_str(),
                        sizeof request.AffectedSOPInstanceUID);
    T_DIMSE_C_StoreRSP response{};
    response.DimseStatus = guest.isExpected ? TakeImage(messenger) : STATUS_STORE_Refused_NotAuthorized;
    ThrowDicomConditionError(DIMSE_sendStoreResponse(&guest.association->GetAssociation(),
                                                     message.presentationContextId, &request, &response, nullptr),
                             "Store Operation failed");
}

// The sender is told the truth, and only once the image is where it belongs.
std::uint16_t DMDicomScpCommand::TakeImage(DMDicomMessenger& messenger) {
    std::unique_ptr<DcmDataset> dataset;
    const OFCondition condition = ReadDataset(*guest.association, std::move(guest.part), dataset);
    if (condition == EC_MemoryExhausted) {
        service.TellFailure(guest.message.sopInstanceUid,
                            DMException(DMBasicErrorCode::NO_MEMORY, platform::LoadString(text::NotEnoughMemory)));
        return STATUS_STORE_Refused_OutOfResources;
    }
    if (condition.bad()) {
        LogTrace(LogLevel::Error, "Store Operation failed");
        return STATUS_STORE_Error_CannotUnderstand;
    }
    const bool isTaken = messenger.GetObserver().Finish(std::make_unique<DMDataset>(std::move(dataset)));
    return isTaken ? STATUS_STORE_Success : STATUS_STORE_Refused_NotAuthorized;
}

void DMDicomScpCommand::AnswerEcho() {
    const DicomMessage& message = guest.message;
    T_DIMSE_C_EchoRQ request{};
    request.MessageID = message.messageId;
    OFStandard::strlcpy(request.AffectedSOPClassUID, message.sopClassUid.c_str(), sizeof request.AffectedSOPClassUID);
    ThrowDicomConditionError(DIMSE_sendEchoResponse(&guest.association->GetAssociation(), message.presentationContextId,
                                                    &request, STATUS_Success, nullptr),
                             "Echo Operation failed");
}
