#include "archive/Archive.h"
#include "archive/Objects/QueryLevels.h"
#include "archive/Services/Exchange.h"
#include "archive/Services/ObjectSender.h"

namespace archive {

namespace {

struct Counts {
    Uint16 remaining = 0;
    Uint16 completed = 0;
    Uint16 failed = 0;
};

void Answer(Exchange& exchange, Uint16 status, const Counts& counts, DcmDataset* data = nullptr) {
    exchange.Answer(status, data, [&](T_DIMSE_Message& message) {
        auto& answer = message.msg.CMoveRSP;
        answer.NumberOfCompletedSubOperations = counts.completed;
        answer.NumberOfFailedSubOperations = counts.failed;
        answer.opts |= O_MOVE_NUMBEROFCOMPLETEDSUBOPERATIONS | O_MOVE_NUMBEROFFAILEDSUBOPERATIONS |
                       O_MOVE_NUMBEROFWARNINGSUBOPERATIONS;
        if (DICOM_PENDING_STATUS(status) || status == STATUS_MOVE_Cancel) {
            answer.NumberOfRemainingSubOperations = counts.remaining;
            answer.opts |= O_MOVE_NUMBEROFREMAININGSUBOPERATIONS;
        }
    });
}

} // namespace

void MoveObjects(Archive& archive, Exchange& exchange) {
    const auto& request = exchange.GetRequest();
    const auto* level = FindQueryLevel(exchange.Attributes().Value(DCM_QueryRetrieveLevel));
    if (!level || exchange.Attributes().Value(level->key).empty())
        return exchange.Answer(STATUS_MOVE_Error_DataSetDoesNotMatchSOPClass);
    if (archive.peers.AddressOf(request.destination).empty())
        return exchange.Answer(STATUS_MOVE_Refused_MoveDestinationUnknown);

    // All the images of what was asked for, whatever the level.
    const auto objects = FindEntities(archive.objects.Objects(), *FindQueryLevel("IMAGE"), exchange.Attributes());
    Counts counts{.remaining = static_cast<Uint16>(objects.size())};
    std::string failed;
    if (!objects.empty()) {
        ObjectSender sender(archive, request.destination, objects);
        for (const auto& object : objects) {
            if (exchange.IsCancelled())
                return Answer(exchange, STATUS_MOVE_Cancel, counts);
            const auto status = sender.Send(*object, {exchange.Workstation(), request.messageId});
            --counts.remaining;
            if (DICOM_FAILURE_STATUS(status)) {
                ++counts.failed;
                failed += (failed.empty() ? "" : "\\") + object->Uid();
            } else {
                ++counts.completed;
            }
            if (counts.remaining > 0)
                Answer(exchange, STATUS_MOVE_Pending_SubOperationsAreContinuing, counts);
        }
    }
    if (counts.failed == 0)
        return Answer(exchange, STATUS_MOVE_Success, counts);
    DcmDataset list;
    list.putAndInsertString(DCM_FailedSOPInstanceUIDList, failed.c_str());
    Answer(exchange,
           counts.completed == 0 ? STATUS_MOVE_Refused_OutOfResourcesSubOperations
                                 : STATUS_MOVE_Warning_SubOperationsCompleteOneOrMoreFailures,
           counts, &list);
}

} // namespace archive
