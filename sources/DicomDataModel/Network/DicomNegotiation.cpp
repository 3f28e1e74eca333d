#include "DicomDataModel/Network/DicomNegotiation.h"

#include "DicomDataModel/Network/DicomIdentity.h"

#include <dcmtk/dcmnet/dul.h>
#include <dcmtk/ofstd/ofstd.h>

#include <future>
#include <thread>
#include <unistd.h>
#include <vector>

using namespace std::chrono_literals;

namespace {

constexpr long maximalPduLength = 65520; // that we take in
constexpr int connectTime = 20;          // seconds until a machine that does not answer counts as absent
constexpr int answerTime = 30;           // seconds for a peer to accept or refuse

struct NetworkDeleter {
    void operator()(T_ASC_Network* network) const { ASC_dropNetwork(&network); }
};
using NetworkPointer = std::unique_ptr<T_ASC_Network, NetworkDeleter>;

// The toolkit's network objects are cheap, and each association has one for itself, with sockets under its control.
NetworkPointer CreateNetwork(T_ASC_NetworkRole role, const std::shared_ptr<DicomSocketControl>& control) {
    static std::mutex lock; // the first one initialises the toolkit, which does not expect threads there
    const std::lock_guard guard(lock);
    dcmConnectionTimeout.set(connectTime);
    dcmDisableGethostbyaddr.set(OFTrue); // a slow name server would hold up every incoming association

    T_ASC_Network* network = nullptr;
    if (ASC_initializeNetwork(role, 0, answerTime, &network).bad())
        throw std::bad_alloc(); // it does not listen by itself, so nothing else can fail
    ASC_setTransportLayer(network, new DicomSocketLayer(control), 1);
    return NetworkPointer(network);
}

void SetIdentity(T_ASC_Parameters& parameters) {
    OFStandard::strlcpy(parameters.ourImplementationClassUID, implementationClassUid.c_str(),
                        sizeof parameters.ourImplementationClassUID);
    OFStandard::strlcpy(parameters.ourImplementationVersionName, implementationVersionName,
                        sizeof parameters.ourImplementationVersionName);
}

T_ASC_Parameters* CreateParameters(const AssociationRequest& request) {
    char host[128] = "";
    gethostname(host, sizeof host - 1);
    const char* transferSyntaxes[] = {request.transferSyntax.c_str()};

    T_ASC_Parameters* parameters = nullptr;
    ASC_createAssociationParameters(&parameters, maximalPduLength);
    SetIdentity(*parameters);
    ASC_setAPTitles(parameters, request.callingAeTitle.c_str(), request.calledAeTitle.c_str(), nullptr);
    ASC_setPresentationAddresses(parameters, host, request.address.c_str());
    T_ASC_PresentationContextID id = 1; // they have to be odd
    for (const auto& abstractSyntax : request.abstractSyntaxes) {
        ASC_addPresentationContext(parameters, id, abstractSyntax.c_str(), transferSyntaxes, 1);
        id += 2;
    }
    return parameters;
}

struct Outcome {
    OFCondition condition;
    AssociationPointer association;
};

Outcome Negotiate(const AssociationRequest& request, const std::shared_ptr<DicomSocketControl>& control) {
    const NetworkPointer network = CreateNetwork(NET_REQUESTOR, control);
    T_ASC_Association* association = nullptr;
    const OFCondition condition = ASC_requestAssociation(network.get(), CreateParameters(request), &association,
                                                         nullptr, nullptr, DUL_NOBLOCK, answerTime);
    return {condition, AssociationPointer(association)};
}

// The toolkit can't be stopped while it looks up a host and connects. So that has a thread of its own.
struct Negotiation {
    std::future<Outcome> outcome;
    std::thread thread;
};

// Those that were interrupted: they end by themselves, and their associations with them. The program does not end while
// one still runs in the toolkit, but waits for none that is looking for a machine.
class LeftNegotiations {
public:
    ~LeftNegotiations() {
        // The system tries again to connect after 1 s and after 3 s, and the toolkit goes on then.
        const auto end = std::chrono::steady_clock::now() + 1500ms;
        for (auto& left : negotiations)
            if (left.outcome.wait_until(end) == std::future_status::ready)
                left.thread.join();
            else
                left.thread.detach();
    }

    void Add(Negotiation negotiation) {
        const std::lock_guard guard(lock);
        std::erase_if(negotiations, [](auto& left) {
            const bool hasEnded = left.outcome.wait_for(0s) == std::future_status::ready;
            if (hasEnded)
                left.thread.join();
            return hasEnded;
        });
        negotiations.push_back(std::move(negotiation));
    }

private:
    std::mutex lock;
    std::vector<Negotiation> negotiations;
};

} // namespace

OFCondition RequestAssociation(const AssociationRequest& request, const std::shared_ptr<DicomSocketControl>& control,
                               AssociationPointer& association) {
    std::packaged_task<Outcome()> task([request, control] { return Negotiate(request, control); });
    Negotiation negotiation{task.get_future(), {}};
    negotiation.thread = std::thread(std::move(task));
    while (negotiation.outcome.wait_for(20ms) != std::future_status::ready)
        if (control->interrupted) {
            static LeftNegotiations left;
            left.Add(std::move(negotiation));
            return DUL_NETWORKCLOSED;
        }

    negotiation.thread.join();
    Outcome outcome = negotiation.outcome.get();
    association = std::move(outcome.association);
    return outcome.condition;
}

OFCondition ReceiveAssociation(DicomCaller caller, const std::shared_ptr<DicomSocketControl>& control,
                               AssociationPointer& association) {
    // The toolkit takes this socket instead of listening by itself.
    dcmExternalSocketHandle.set(caller.socket);
    control->socket = caller.socket;
    control->received = std::move(caller.request);
    const NetworkPointer network = CreateNetwork(NET_ACCEPTOR, control);
    T_ASC_Association* received = nullptr;
    const OFCondition condition = ASC_receiveAssociation(network.get(), &received, maximalPduLength);
    dcmExternalSocketHandle.set(-1);
    association.reset(received);
    if (condition.good()) {
        SetIdentity(*received->params);
        return condition;
    }
    association.reset();
    if (control->socket >= 0) // it did not even take it: the peer has gone already
        close(control->socket);
    return condition;
}
