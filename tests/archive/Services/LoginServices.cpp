#include "archive/Archive.h"
#include "archive/Objects/PrivateAttributes.h"
#include "archive/Services/Exchange.h"

namespace archive {

void LogIn(Archive& archive, Exchange& exchange) {
    const auto& request = exchange.Attributes();
    const bool accepted = archive.accounts.LogIn(exchange.Workstation(), request.Value(attribute::FirstParameter),
                                                 request.Value(attribute::SecondParameter));
    exchange.Answer(accepted ? STATUS_N_Success : STATUS_N_Refused_NotAuthorized);
}

// "Y" or "N", or nothing when the account says nothing of the policy.
void AnswerPolicy(Archive& archive, Exchange& exchange) {
    const auto policy = exchange.Attributes().Value(attribute::FirstParameter);
    const Record answer{.values = {{attribute::FirstParameter, archive.accounts.Ask(exchange.Workstation(), policy)}}};
    exchange.Answer(STATUS_N_Success, MakeDataset(answer).get());
}

} // namespace archive
