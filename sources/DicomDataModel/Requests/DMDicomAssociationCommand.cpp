#include "DicomDataModel/Requests/DMDicomAssociationCommand.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/Network/DMDicomConnectionPool.h"
#include "DicomDataModel/Network/DicomErrors.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <dcmtk/dcmdata/dcdatset.h>

using namespace std::chrono_literals;

namespace {

constexpr int waitsForAnswer = 4;
constexpr const char* noAnswer = "The archive does not answer.";
constexpr std::string_view openOutcome =
    "\nThe archive has not answered. It may have done what it was asked for all the same.";
constexpr auto datasetTime = 1000s; // until it begins to come

DMDicomAssociation& ToAssociation(DMDicomConnection& connection) {
    if (auto* association = dynamic_cast<DMDicomAssociation*>(&connection))
        return *association;
    throw DMException(DMBasicErrorCode::OBJECT_INVALID, "The connection is not a Dicom Association");
}

} // namespace

DMDicomAssociationCommand::DMDicomAssociationCommand(DMDicomConnection& connection, DicomCommandKind kind)
    : DMDicomCommand(connection, kind), association(ToAssociation(connection)) {}

void DMDicomAssociationCommand::Perform(Effect effect, const std::function<void()>& exchange,
                                        const char* unexpectedFailure) {
    for (;;) {
        mayHaveArrived = isAnswered = false;
        try {
            exchange();
            return association.NoteSuccess();
        } catch (const DMException& exception) {
            if (association.IsCancelled())
                throw DMException(DMDicomErrorCode::USER_CANCELLED, DescribeOutcome(effect));
            if (!IsWorthRepeating(effect, exception.GetErrorCode()))
                throw DMException(exception.GetErrorCode(), exception.GetDescription() + DescribeOutcome(effect));
            LogException(LogLevel::Warn, exception);
        } catch (const std::bad_alloc&) {
            throw DMException(DMBasicErrorCode::NO_MEMORY, platform::LoadString(text::NotEnoughMemory));
        } catch (const std::exception& exception) {
            LogTrace(LogLevel::Error, exception.what());
            throw DMException(DMBasicErrorCode::FUNCTION_FAILED, unexpectedFailure);
        }
        DMDicomConnectionPool::Instance().Reconnect(association);
    }
}

bool DMDicomAssociationCommand::IsWorthRepeating(Effect effect, const DMErrorCode& failure) const {
    if (failure == DMDicomErrorCode::ARCHIVE_TIMEOUT)
        return kind == DicomCommandKind::GetImage; // which goes on until it is cancelled; for others somebody waits
    return failure == DMDicomErrorCode::ARCHIVE_NOT_FOUND && (effect == Effect::None || !mayHaveArrived);
}

std::string DMDicomAssociationCommand::DescribeOutcome(Effect effect) const {
    const bool isUnknown = effect == Effect::ChangesArchive && mayHaveArrived && !isAnswered;
    return std::string(isUnknown ? openOutcome : "");
}

void DMDicomAssociationCommand::Send(T_DIMSE_Message& request, DMDataset* dataset) {
    awaitedCommand = static_cast<std::uint16_t>(request.CommandField | 0x8000);
    awaitedMessageId = association.NextMessageId();
    request.msg.CEchoRQ.MessageID = awaitedMessageId; // which is what requests of all kinds begin with
    const OFCondition condition = DIMSE_sendMessageUsingMemoryData(
        &association.GetAssociation(), association.GetPresentationContextId(), &request, nullptr,
        dataset ? dataset->GetDcmDataset() : nullptr, nullptr, nullptr);
    mayHaveArrived = condition.good(); // also when the user has cancelled meanwhile
    association.CheckCondition(condition);
}

void DMDicomAssociationCommand::SendAction(std::uint16_t actionType, const std::string& sopInstanceUid,
                                           DMDataset* dataset) {
    T_DIMSE_Message request{DIMSE_N_ACTION_RQ};
    T_DIMSE_N_ActionRQ& action = request.msg.NActionRQ;
    Fill(action.RequestedSOPClassUID, association.GetAbstractSyntax());
    Fill(action.RequestedSOPInstanceUID, sopInstanceUid);
    action.ActionTypeID = actionType;
    action.DataSetType = dataset ? DIMSE_DATASET_PRESENT : DIMSE_DATASET_NULL;
    Send(request, dataset);
}

std::optional<DicomMessage> DMDicomAssociationCommand::TryToReceive(std::chrono::milliseconds limit) {
    DicomMessage answer;
    const OFCondition condition = ReceiveMessage(association, limit, answer);
    if (condition == DIMSE_NODATAAVAILABLE && !association.IsCancelled())
        return std::nullopt;
    association.CheckCondition(condition);
    if (answer.command != awaitedCommand || answer.messageId != awaitedMessageId)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Unknown DICOM Operation");
    isAnswered = true;
    return answer;
}

DicomMessage DMDicomAssociationCommand::Receive() {
    if (const auto answer = TryToReceive(longestSilence))
        return *answer;
    throw DMException(DMDicomErrorCode::ARCHIVE_TIMEOUT, noAnswer);
}

DicomMessage DMDicomAssociationCommand::ReceivePatiently() {
    for (int wait = 0; wait < waitsForAnswer; ++wait) {
        if (const auto answer = TryToReceive(waitTimeout))
            return *answer;
        waitTimeout += waitGrowth;
    }
    throw DMException(DMDicomErrorCode::ARCHIVE_TIMEOUT, noAnswer);
}

DicomMessage DMDicomAssociationCommand::AskUntilItHasResources(const std::function<DicomMessage()>& ask) {
    constexpr auto shortestPause = 250ms, longestPause = 8000ms;
    DicomMessage answer = ask();
    for (auto pause = shortestPause; IsOutOfResources(answer.status) && pause <= longestPause; pause *= 2) {
        association.WaitForData(pause); // none comes, but waiting ends when the user cancels
        answer = ask();
    }
    if (IsOutOfResources(answer.status))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, DescribeStatus(answer.status));
    return answer;
}

std::unique_ptr<DMDataset> DMDicomAssociationCommand::ReceiveDataset(const DicomMessage& answer) {
    if (!answer.hasDataset)
        return nullptr;
    std::unique_ptr<DcmDataset> dataset;
    const OFCondition condition =
        ::ReceiveDataset(association, std::min<std::chrono::milliseconds>(datasetTime, longestSilence), dataset);
    if (condition == EC_MemoryExhausted)
        throw std::bad_alloc();
    association.CheckCondition(condition);
    return std::make_unique<DMDataset>(std::move(dataset));
}

bool MayHaveBeenDone(const DMException& failure) {
    const auto withoutFullStop = openOutcome.substr(0, openOutcome.size() - 1); // others may go on after it
    return failure.GetDescription().find(withoutFullStop) != std::string::npos;
}

void CheckDicomStatus(std::uint16_t status, std::source_location where) {
    if (!DICOM_SUCCESS_STATUS(status) && !DICOM_WARNING_STATUS(status))
        throw DMException(DMDicomErrorCode::COMMAND_FAILED, DescribeStatus(status), where);
}
