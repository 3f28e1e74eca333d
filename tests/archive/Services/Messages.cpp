#include "archive/Services/Messages.h"

#include <dcmtk/ofstd/ofstd.h>

namespace archive {

namespace {

// The toolkit has a structure for each kind of command. Fields of the same meaning have the same names in all of them.
template <typename Command>
Request Read(T_DIMSE_Command kind, const Command& command) {
    Request request{
        .command = kind, .messageId = command.MessageID, .hasData = command.DataSetType != DIMSE_DATASET_NULL};
    if constexpr (requires { command.AffectedSOPClassUID; })
        request.sopClass = command.AffectedSOPClassUID;
    if constexpr (requires { command.AffectedSOPInstanceUID; })
        request.instance = command.AffectedSOPInstanceUID;
    if constexpr (requires { command.RequestedSOPInstanceUID; }) {
        request.sopClass = command.RequestedSOPClassUID;
        request.instance = command.RequestedSOPInstanceUID;
    }
    if constexpr (requires { command.ActionTypeID; })
        request.action = command.ActionTypeID;
    if constexpr (requires { command.MoveDestination; })
        request.destination = command.MoveDestination;
    return request;
}

void CopyUid(DIC_UI& uid, const std::string& text) {
    OFStandard::strlcpy(uid, text.c_str(), sizeof uid);
}

template <typename Answer>
void Fill(Answer& answer, const Request& request, Uint16 status, bool withData) {
    answer.MessageIDBeingRespondedTo = request.messageId;
    answer.DimseStatus = status;
    answer.DataSetType = withData ? DIMSE_DATASET_PRESENT : DIMSE_DATASET_NULL;
    CopyUid(answer.AffectedSOPClassUID, request.sopClass);
    answer.opts = O_NACTION_AFFECTEDSOPCLASSUID; // this and the next flag are the same for all kinds
    if constexpr (requires { answer.AffectedSOPInstanceUID; }) {
        CopyUid(answer.AffectedSOPInstanceUID, request.instance);
        if (!request.instance.empty())
            answer.opts |= O_NACTION_AFFECTEDSOPINSTANCEUID;
    }
    if constexpr (requires { answer.ActionTypeID; }) {
        answer.ActionTypeID = request.action;
        answer.opts |= O_NACTION_ACTIONTYPEID;
    }
}

} // namespace

Request ReadRequest(const T_DIMSE_Message& message) {
    const auto kind = message.CommandField;
    switch (kind) {
    case DIMSE_C_ECHO_RQ:
        return Read(kind, message.msg.CEchoRQ);
    case DIMSE_C_STORE_RQ:
        return Read(kind, message.msg.CStoreRQ);
    case DIMSE_C_FIND_RQ:
        return Read(kind, message.msg.CFindRQ);
    case DIMSE_C_MOVE_RQ:
        return Read(kind, message.msg.CMoveRQ);
    case DIMSE_N_SET_RQ:
        return Read(kind, message.msg.NSetRQ);
    case DIMSE_N_ACTION_RQ:
        return Read(kind, message.msg.NActionRQ);
    default:
        return {};
    }
}

T_DIMSE_Message MakeAnswer(const Request& request, Uint16 status, bool withData) {
    T_DIMSE_Message answer{};
    constexpr int answerBit = 0x8000;
    answer.CommandField = static_cast<T_DIMSE_Command>(request.command | answerBit);
    switch (request.command) {
    case DIMSE_C_STORE_RQ:
        Fill(answer.msg.CStoreRSP, request, status, withData);
        break;
    case DIMSE_C_FIND_RQ:
        Fill(answer.msg.CFindRSP, request, status, withData);
        break;
    case DIMSE_C_MOVE_RQ:
        Fill(answer.msg.CMoveRSP, request, status, withData);
        break;
    case DIMSE_N_SET_RQ:
        Fill(answer.msg.NSetRSP, request, status, withData);
        break;
    case DIMSE_N_ACTION_RQ:
        Fill(answer.msg.NActionRSP, request, status, withData);
        break;
    default:
        Fill(answer.msg.CEchoRSP, request, status, withData);
    }
    return answer;
}

const char* NameOf(T_DIMSE_Command command) {
    switch (command) {
    case DIMSE_C_ECHO_RQ:
        return "C-ECHO";
    case DIMSE_C_STORE_RQ:
        return "C-STORE";
    case DIMSE_C_FIND_RQ:
        return "C-FIND";
    case DIMSE_C_MOVE_RQ:
        return "C-MOVE";
    case DIMSE_N_SET_RQ:
        return "N-SET";
    case DIMSE_N_ACTION_RQ:
        return "N-ACTION";
    default:
        return "other";
    }
}

} // namespace archive
