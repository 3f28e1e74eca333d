#include "archive/Association.h"

#include "archive/Archive.h"
#include "archive/Services/Exchange.h"

#include <dcmtk/dcmnet/diutil.h>
#include <dcmtk/dcmnet/dul.h>

#include <atomic>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace archive {

namespace {

constexpr int dataTimeout = 60; // seconds without a byte of a message that has begun

// Waits until so many bytes can be read at once.
bool WaitForBytes(int socket, int count) {
    setsockopt(socket, SOL_SOCKET, SO_RCVLOWAT, &count, sizeof count);
    pollfd readable{.fd = socket, .events = POLLIN};
    constexpr int milliseconds = 10'000;
    std::vector<char> bytes(static_cast<std::size_t>(count));
    return poll(&readable, 1, milliseconds) == 1 &&
           recv(socket, bytes.data(), bytes.size(), MSG_PEEK | MSG_DONTWAIT) == count;
}

// The toolkit can take over one connection at a time, and reads the proposal while it does. So that a slow or silent
// peer keeps nobody waiting, it gets the connection when the whole proposal is there.
bool WaitForProposal(int socket) {
    constexpr int headSize = 6; // type, a reserved byte, and the length of what follows, high byte first
    constexpr Uint8 proposal = 1;
    constexpr int mostBytes = 100'000; // 128 presentation contexts with ten transfer syntaxes each need half of it
    std::array<Uint8, headSize> head{};
    if (!WaitForBytes(socket, headSize) || recv(socket, head.data(), head.size(), MSG_PEEK) != headSize)
        return false;
    const int length = head[2] << 24 | head[3] << 16 | head[4] << 8 | head[5];
    const bool complete =
        head[0] == proposal && length > 0 && length < mostBytes && WaitForBytes(socket, headSize + length);
    const int oneByte = 1;
    setsockopt(socket, SOL_SOCKET, SO_RCVLOWAT, &oneByte, sizeof oneByte);
    return complete;
}

T_ASC_Association* Receive(Archive& archive, int socket) {
    static std::mutex handOver;
    const std::lock_guard guard(handOver);
    dcmExternalSocketHandle.set(socket);
    T_ASC_Association* association = nullptr;
    if (ASC_receiveAssociation(archive.network, &association, ASC_MAXIMUMPDUSIZE, nullptr, nullptr, OFFalse,
                               DUL_NOBLOCK, dataTimeout)
            .good())
        return association;
    ASC_destroyAssociation(&association);
    return nullptr;
}

std::string NextNumber() {
    static std::atomic<int> last = 0;
    return std::to_string(++last);
}

} // namespace

void Association::Serve(Archive& archive, int socket) {
    archive.connections.Add(socket);
    auto* received = WaitForProposal(socket) ? Receive(archive, socket) : nullptr;
    if (!received) {
        archive.connections.Remove(socket);
        close(socket);
        return;
    }
    Association association(archive, received);
    if (!association.Negotiate())
        return;
    try {
        while (true)
            association.ServeRequest();
    } catch (const Ended& end) {
        archive.journal.Add("end", {{"association", association.number}, {"how", end.how}});
    }
}

Association::Association(Archive& owner, T_ASC_Association* received)
    : archive(owner), association(received), number(NextNumber()) {}

Association::~Association() {
    constexpr int seconds = 5; // for the peer to close the connection first, as the one who wanted the end does
    ASC_dropSCPAssociation(association, seconds);
    ASC_destroyAssociation(&association);
}

std::string Association::PeerTitle() const {
    return association->params->DULparams.callingAPTitle;
}

E_TransferSyntax Association::TransferSyntaxOf(T_ASC_PresentationContextID context) const {
    T_ASC_PresentationContext accepted;
    ASC_findAcceptedPresentationContext(association->params, context, &accepted);
    return DcmXfer(accepted.acceptedTransferSyntax).getXfer();
}

bool Association::Negotiate() {
    auto& proposal = *association->params;
    archive.journal.Add("association", {{"association", number},
                                        {"calling", PeerTitle()},
                                        {"called", proposal.DULparams.calledAPTitle},
                                        {"pdu", std::to_string(proposal.theirMaxPDUReceiveSize)},
                                        {"implementation", proposal.theirImplementationClassUID},
                                        {"version", proposal.theirImplementationVersionName}});
    const bool isStranger = proposal.DULparams.calledAPTitle != archive.title;
    if (isStranger)
        return Refuse({ASC_RESULT_REJECTEDPERMANENT, ASC_SOURCE_SERVICEUSER, ASC_REASON_SU_CALLEDAETITLENOTRECOGNIZED});
    if (archive.faults.Use("association", Fault::Refuse))
        return Refuse({ASC_RESULT_REJECTEDPERMANENT, ASC_SOURCE_SERVICEUSER, ASC_REASON_SU_NOREASON});
    if (archive.faults.Use("association", Fault::Busy))
        return Refuse({ASC_RESULT_REJECTEDTRANSIENT, ASC_SOURCE_SERVICEPROVIDER_PRESENTATION_RELATED,
                       ASC_REASON_SP_PRES_LOCALLIMITEXCEEDED});
    for (int i = 0; i < ASC_countPresentationContexts(&proposal); ++i) {
        T_ASC_PresentationContext proposed;
        ASC_getPresentationContext(&proposal, i, &proposed);
        const auto chosen = ChooseTransferSyntax(proposed);
        if (chosen.empty())
            ASC_refusePresentationContext(&proposal, proposed.presentationContextID, ASC_P_ABSTRACTSYNTAXNOTSUPPORTED);
        else
            ASC_acceptPresentationContext(&proposal, proposed.presentationContextID, chosen.c_str());
        std::string transferSyntaxes;
        for (int j = 0; j < proposed.transferSyntaxCount; ++j)
            transferSyntaxes += (j > 0 ? " " : "") + std::string(proposed.proposedTransferSyntaxes[j]);
        archive.journal.Add("context", {{"association", number},
                                        {"id", std::to_string(proposed.presentationContextID)},
                                        {"abstract", proposed.abstractSyntax},
                                        {"proposed", transferSyntaxes},
                                        {"accepted", chosen}});
    }
    return ASC_acknowledgeAssociation(association).good();
}

bool Association::Refuse(const T_ASC_RejectParameters& reason) {
    ASC_rejectAssociation(association, &reason);
    archive.journal.Add("end", {{"association", number}, {"how", "refused"}});
    return false;
}

// The transfer syntax that the peer proposed and the archive likes best; empty when it refuses.
std::string Association::ChooseTransferSyntax(const T_ASC_PresentationContext& proposed) {
    static const std::vector<const char*> plain = {UID_LittleEndianExplicitTransferSyntax,
                                                   UID_LittleEndianImplicitTransferSyntax};
    static const std::vector<const char*> compressed = {UID_JPEG2000LosslessOnlyTransferSyntax,
                                                        UID_JPEG2000TransferSyntax,
                                                        UID_JPEGProcess14SV1TransferSyntax,
                                                        UID_JPEGProcess14TransferSyntax,
                                                        UID_JPEGLSLosslessTransferSyntax,
                                                        UID_JPEGLSLossyTransferSyntax,
                                                        UID_RLELosslessTransferSyntax,
                                                        UID_JPEGProcess1TransferSyntax,
                                                        UID_JPEGProcess2_4TransferSyntax,
                                                        UID_BigEndianExplicitTransferSyntax,
                                                        UID_DeflatedExplicitVRLittleEndianTransferSyntax};
    const auto services = ServicesOf(proposed.abstractSyntax);
    if (services.empty() || std::ranges::any_of(services, [&](const Service* service) {
            return archive.faults.Use(service->name, Fault::Refuse);
        }))
        return {};
    auto liked = plain;
    if (services[0]->CarriesImages())
        liked.insert(liked.end(), compressed.begin(), compressed.end());
    for (const std::string candidate : liked)
        for (int i = 0; i < proposed.transferSyntaxCount; ++i)
            if (candidate == proposed.proposedTransferSyntaxes[i])
                return candidate;
    return {};
}

void Association::ServeRequest() {
    T_ASC_PresentationContextID context = 0;
    T_DIMSE_Message message{};
    const auto received = DIMSE_receiveCommand(association, DIMSE_BLOCKING, 0, &context, &message, nullptr);
    if (received == DUL_PEERREQUESTEDRELEASE) {
        ASC_acknowledgeRelease(association);
        throw Ended{"released"};
    }
    if (received.bad()) {
        if (received != DUL_PEERABORTEDASSOCIATION)
            ASC_abortAssociation(association);
        throw Ended{received == DUL_PEERABORTEDASSOCIATION ? "aborted" : "failed"};
    }
    if (message.CommandField == DIMSE_C_CANCEL_RQ) { // comes too late: the request has been served already
        const auto cancelled = message.msg.CCancelRQ.MessageIDBeingRespondedTo;
        archive.journal.Add("cancel", {{"association", number}, {"message", std::to_string(cancelled)}});
        return;
    }

    const auto request = ReadRequest(message);
    if (request.command == DIMSE_NOTHING) {
        ASC_abortAssociation(association);
        throw Ended{"failed"};
    }
    auto data = request.hasData ? ReceiveData() : nullptr;
    for (; !held.empty(); held.pop_front())
        Send(held.front().context, held.front().message, held.front().data.get());

    T_ASC_PresentationContext accepted;
    ASC_findAcceptedPresentationContext(association->params, context, &accepted);
    const auto services = ServicesOf(accepted.abstractSyntax);
    const auto service = std::ranges::find_if(services, [&](const Service* candidate) {
        return candidate->command == request.command &&
               (candidate->actions.empty() || std::ranges::count(candidate->actions, request.action) > 0);
    });
    if (service == services.end()) {
        auto refusal = MakeAnswer(
            request, request.command == DIMSE_N_ACTION_RQ ? STATUS_N_NoSuchAction : STATUS_N_UnrecognizedOperation,
            false);
        Send(context, refusal, nullptr);
        return;
    }
    Exchange exchange(archive, *this, **service, context, request, std::move(data));
    exchange.CarryOut();
}

std::unique_ptr<DcmDataset> Association::ReceiveData() {
    T_ASC_PresentationContextID context = 0;
    DcmDataset* data = nullptr;
    const auto received =
        DIMSE_receiveDataSetInMemory(association, DIMSE_NONBLOCKING, dataTimeout, &context, &data, nullptr, nullptr);
    std::unique_ptr<DcmDataset> owned(data);
    if (received.bad()) {
        ASC_abortAssociation(association);
        throw Ended{"failed"};
    }
    return owned;
}

void Association::Send(T_ASC_PresentationContextID context, T_DIMSE_Message& message, DcmDataset* data) {
    if (DIMSE_sendMessageUsingMemoryData(association, context, &message, nullptr, data, nullptr, nullptr).bad()) {
        ASC_abortAssociation(association);
        throw Ended{"failed"};
    }
}

void Association::SendLater(Answer answer) {
    held.push_back(std::move(answer));
}

bool Association::IsCancelled(T_ASC_PresentationContextID context, Uint16 messageId) {
    return DIMSE_checkForCancelRQ(association, context, messageId).good();
}

std::optional<Fault> Association::FindCut(const std::string& service) {
    for (const Fault fault : {Fault::Drop, Fault::Abort})
        if (archive.faults.Use(service, fault, answers[service]))
            return fault;
    return std::nullopt;
}

void Association::Cut(std::optional<Fault> how) {
    if (how == Fault::Drop) {
        ASC_closeTransportConnection(association);
        throw Ended{"dropped"};
    }
    if (how == Fault::Abort) {
        ASC_abortAssociation(association);
        throw Ended{"aborted by order"};
    }
}

} // namespace archive
