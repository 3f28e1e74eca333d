#pragma once

#include "archive/Orders/FaultOrders.h"
#include "archive/Services/Services.h"

#include <dcmtk/dcmnet/assoc.h>

#include <deque>

namespace archive {

// The association with one peer, from its proposal to its end.
class Association {
public:
    // Serves a connection that was just accepted until the peer leaves it. Closes the socket.
    static void Serve(Archive& archive, int socket);

    // Thrown when there is nobody left to talk to.
    struct Ended {
        const char* how;
    };

    const std::string& Number() const { return number; } // for the journal
    std::string PeerTitle() const;
    E_TransferSyntax TransferSyntaxOf(T_ASC_PresentationContextID context) const;

    struct Answer {
        T_ASC_PresentationContextID context;
        T_DIMSE_Message message;
        std::unique_ptr<DcmDataset> data;
    };
    void Send(T_ASC_PresentationContextID context, T_DIMSE_Message& message, DcmDataset* data);
    void SendLater(Answer answer); // when the next request has come

    bool IsCancelled(T_ASC_PresentationContextID context, Uint16 messageId);

    void CountAnswer(const std::string& service) { ++answers[service]; }

    // How a fault order wants the association to end after the answers that a service has given so far
    std::optional<Fault> FindCut(const std::string& service);
    void Cut(std::optional<Fault> how);

private:
    Association(Archive& owner, T_ASC_Association* received);
    ~Association();

    bool Negotiate();
    bool Refuse(const T_ASC_RejectParameters& reason); // answers false
    std::string ChooseTransferSyntax(const T_ASC_PresentationContext& proposed);
    void ServeRequest();
    std::unique_ptr<DcmDataset> ReceiveData();

    Archive& archive;
    T_ASC_Association* association;
    const std::string number;
    std::map<std::string, int> answers;
    std::deque<Answer> held;
};

} // namespace archive
