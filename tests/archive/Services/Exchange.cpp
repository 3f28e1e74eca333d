#include "archive/Services/Exchange.h"

#include "archive/Archive.h"
#include "archive/Objects/PrivateAttributes.h"

#include <iostream>

namespace archive {

Exchange::Exchange(Archive& asked, Association& with, const Service& what, T_ASC_PresentationContextID in, Request head,
                   std::unique_ptr<DcmDataset> given)
    : archive(asked),
      association(with),
      service(what),
      context(in),
      request(std::move(head)),
      data(std::move(given)),
      faults(archive.faults.UseForRequest(service.name)) {
    const bool isObject = request.command == DIMSE_C_STORE_RQ; // which is kept as it came
    if (data && !isObject)
        attributes = ReadRecord(*data);
}

void Exchange::Report() const {
    Journal::Fields fields{{"association", association.Number()},
                           {"service", service.name},
                           {"command", NameOf(request.command)},
                           {"message", std::to_string(request.messageId)},
                           {"class", request.sopClass},
                           {"instance", request.instance},
                           {"action", std::to_string(request.action)},
                           {"destination", request.destination}};
    AddAttributes(fields, attributes);
    archive.journal.Add("request", fields);
}

void Exchange::CarryOut() {
    Report();
    association.Cut(association.FindCut(service.name));
    const bool isPrivate = request.command == DIMSE_N_ACTION_RQ || request.command == DIMSE_N_SET_RQ;
    if (const auto status = FindFault(Fault::Status))
        Answer(static_cast<Uint16>(*status));
    else if (isPrivate && data && !HasPrivateCreators(*data))
        Answer(STATUS_N_InvalidArgumentValue);
    else
        TryToCarryOut();
}

void Exchange::TryToCarryOut() {
    try {
        service.carryOut(archive, *this);
    } catch (const std::exception& failure) {
        std::cerr << service.name << ": " << failure.what() << '\n';
        Answer(STATUS_N_ProcessingFailure);
    }
}

std::optional<int> Exchange::FindFault(Fault fault) const {
    const auto ordered = faults.find(fault);
    return ordered == faults.end() ? std::nullopt : std::optional(ordered->second);
}

T_DIMSE_Message Exchange::MakeMessage(Uint16 status, bool withData) const {
    auto answered = request;
    if (FindFault(Fault::WrongMessage))
        ++answered.messageId;
    if (FindFault(Fault::WrongInstance))
        answered.instance = MakeUid();
    if (FindFault(Fault::WrongCommand))
        answered.command = request.command == DIMSE_C_ECHO_RQ ? DIMSE_C_STORE_RQ : DIMSE_C_ECHO_RQ;
    return archive::MakeAnswer(answered, status, withData);
}

void Exchange::Answer(Uint16 status, DcmDataset* answerData, const FillIn& fillIn) {
    if (FindFault(Fault::WrongCommand))
        answerData = nullptr; // such answers have none
    auto answer = MakeMessage(status, answerData != nullptr);
    if (fillIn && !FindFault(Fault::WrongCommand))
        fillIn(answer);
    ++answers;
    if (!DICOM_PENDING_STATUS(status))
        archive.journal.Add("answer", {{"association", association.Number()},
                                       {"service", service.name},
                                       {"message", std::to_string(request.messageId)},
                                       {"status", FormatStatus(status)},
                                       {"count", std::to_string(answers)}});
    if (const auto delay = FindFault(Fault::Delay))
        archive.connections.Sleep(std::chrono::milliseconds(*delay));
    if (FindFault(Fault::Silence))
        return;
    if (FindFault(Fault::Hold)) {
        auto copy = answerData ? std::make_unique<DcmDataset>(*answerData) : nullptr;
        association.SendLater({context, answer, std::move(copy)});
        return;
    }
    association.CountAnswer(service.name);
    const auto cut = association.FindCut(service.name); // what is ordered when the answer has come is for the next one
    association.Send(context, answer, answerData);
    association.Cut(cut);
}

} // namespace archive
