#include "archive/tests/Requester.h"

#include "DicomDataModel/DataSets/UidRoot.h"

#include <stdexcept>

std::string PrivateClass(int number) {
    return UidRoot + (".10001.2000." + std::to_string(number));
}

Requester::Requester(const test::PracticeArchive& archive, const std::string& abstractSyntax,
                     const char* transferSyntax)
    : sopClass(abstractSyntax) {
    ASC_initializeNetwork(NET_REQUESTOR, 0, 20, &network);
    T_ASC_Parameters* proposal = nullptr;
    ASC_createAssociationParameters(&proposal, 65520);
    ASC_setAPTitles(proposal, "WS", archive.AeTitle().c_str(), nullptr);
    ASC_setPresentationAddresses(proposal, "localhost", archive.Address().c_str());
    ASC_addPresentationContext(proposal, 1, abstractSyntax.c_str(), &transferSyntax, 1);
    if (ASC_requestAssociation(network, proposal, &association).good())
        context = ASC_findAcceptedPresentationContextID(association, abstractSyntax.c_str());
}

Requester::~Requester() {
    if (association && ASC_releaseAssociation(association).bad())
        ASC_dropAssociation(association);
    ASC_destroyAssociation(&association);
    ASC_dropNetwork(&network);
}

Uint16 Requester::Send(T_DIMSE_Message& message, Uint16& messageId, const Attributes& attributes) {
    messageId = association->nextMsgID++;
    const auto data = MakeDataset(attributes);
    if (DIMSE_sendMessageUsingMemoryData(association, context, &message, nullptr,
                                         attributes.empty() ? nullptr : data.get(), nullptr, nullptr)
            .bad())
        throw std::runtime_error("The request cannot be sent.");
    return messageId;
}

static T_DIMSE_DataSetType TypeOf(const Attributes& data) {
    return data.empty() ? DIMSE_DATASET_NULL : DIMSE_DATASET_PRESENT;
}

Uint16 Requester::SendAction(Uint16 type, const std::string& instance, const Attributes& data) {
    T_DIMSE_Message message{.CommandField = DIMSE_N_ACTION_RQ, .msg = {}};
    auto& request = message.msg.NActionRQ;
    request.ActionTypeID = type;
    request.DataSetType = TypeOf(data);
    OFStandard::strlcpy(request.RequestedSOPClassUID, sopClass.c_str(), sizeof request.RequestedSOPClassUID);
    OFStandard::strlcpy(request.RequestedSOPInstanceUID, instance.c_str(), sizeof request.RequestedSOPInstanceUID);
    return Send(message, request.MessageID, data);
}

Uint16 Requester::SendFind(const Attributes& keys) {
    T_DIMSE_Message message{.CommandField = DIMSE_C_FIND_RQ, .msg = {}};
    auto& request = message.msg.CFindRQ;
    request.DataSetType = TypeOf(keys);
    OFStandard::strlcpy(request.AffectedSOPClassUID, sopClass.c_str(), sizeof request.AffectedSOPClassUID);
    return Send(message, request.MessageID, keys);
}

std::optional<Requester::Answer> Requester::Receive(int seconds) {
    T_DIMSE_Message message{};
    T_ASC_PresentationContextID on = 0;
    if (!ASC_dataWaiting(association, seconds) ||
        DIMSE_receiveCommand(association, DIMSE_NONBLOCKING, 20, &on, &message, nullptr).bad())
        return std::nullopt;
    Answer answer{.command = message.CommandField};
    const auto read = [&](const auto& response) {
        answer.status = response.DimseStatus;
        answer.messageId = response.MessageIDBeingRespondedTo;
        if constexpr (requires { response.AffectedSOPInstanceUID; })
            answer.instance = response.AffectedSOPInstanceUID;
        if (response.DataSetType == DIMSE_DATASET_NULL)
            return;
        DcmDataset* data = nullptr;
        DIMSE_receiveDataSetInMemory(association, DIMSE_NONBLOCKING, 20, &on, &data, nullptr, nullptr);
        answer.data.reset(data);
    };
    if (message.CommandField == DIMSE_C_FIND_RSP)
        read(message.msg.CFindRSP);
    else if (message.CommandField == DIMSE_N_SET_RSP)
        read(message.msg.NSetRSP);
    else if (message.CommandField == DIMSE_N_ACTION_RSP)
        read(message.msg.NActionRSP);
    else
        read(message.msg.CEchoRSP);
    return answer;
}

Requester::Answer Requester::MustReceive() {
    auto answer = Receive();
    if (!answer)
        throw std::runtime_error("The archive does not answer.");
    return std::move(*answer);
}

Requester::Answer Requester::Act(Uint16 type, const std::string& instance, const Attributes& data) {
    SendAction(type, instance, data);
    return MustReceive();
}

Requester::Answer Requester::Set(const std::string& instance, const Attributes& data) {
    T_DIMSE_Message message{.CommandField = DIMSE_N_SET_RQ, .msg = {}};
    auto& request = message.msg.NSetRQ;
    request.DataSetType = TypeOf(data);
    OFStandard::strlcpy(request.RequestedSOPClassUID, sopClass.c_str(), sizeof request.RequestedSOPClassUID);
    OFStandard::strlcpy(request.RequestedSOPInstanceUID, instance.c_str(), sizeof request.RequestedSOPInstanceUID);
    Send(message, request.MessageID, data);
    return MustReceive();
}

std::vector<std::unique_ptr<DcmDataset>> Requester::Find(const Attributes& keys) {
    SendFind(keys);
    std::vector<std::unique_ptr<DcmDataset>> found;
    for (auto answer = MustReceive(); answer.status == STATUS_FIND_Pending_MatchesAreContinuing; answer = MustReceive())
        found.push_back(std::move(answer.data));
    return found;
}
