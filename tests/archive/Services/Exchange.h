#pragma once

#include "archive/Association.h"
#include "archive/Objects/Record.h"
#include "archive/Orders/FaultOrders.h"
#include "archive/Services/Messages.h"

namespace archive {

// One request of a peer, and the way to answer it.
class Exchange {
public:
    Exchange(Archive& asked, Association& with, const Service& what, T_ASC_PresentationContextID in, Request head,
             std::unique_ptr<DcmDataset> given);

    void CarryOut(); // what the request asks for, or the fault that was ordered

    const Request& GetRequest() const { return request; }
    const Record& Attributes() const { return attributes; } // of the request's data set; none for objects to store
    std::unique_ptr<DcmDataset> TakeData() { return std::move(data); }
    std::string Workstation() const { return association.PeerTitle(); }
    E_TransferSyntax TransferSyntax() const { return association.TransferSyntaxOf(context); }

    // Some kinds of answers have fields of their own to fill in.
    using FillIn = std::function<void(T_DIMSE_Message&)>;
    void Answer(Uint16 status, DcmDataset* answerData = nullptr, const FillIn& fillIn = {});
    void SetInstance(const std::string& uid) { request.instance = uid; } // when answers name another than the request

    bool IsCancelled() { return association.IsCancelled(context, request.messageId); }

    // The number of a fault that was ordered for this request.
    std::optional<int> FindFault(Fault fault) const;

private:
    void Report() const;
    void TryToCarryOut();
    T_DIMSE_Message MakeMessage(Uint16 status, bool withData) const;

    Archive& archive;
    Association& association;
    const Service& service;
    const T_ASC_PresentationContextID context;
    Request request;
    std::unique_ptr<DcmDataset> data;
    Record attributes;
    const std::map<Fault, int> faults;
    int answers = 0;
};

} // namespace archive
