#pragma once

#include "DicomDataModel/Network/DMDicomAssociation.h"
#include "DicomDataModel/Network/ReceivedData.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

class DcmDataset;

// A message that has come on an association, as far as it is not data set.
struct DicomMessage {
    T_ASC_PresentationContextID presentationContextId = 0;
    std::uint16_t command = 0;   // T_DIMSE_Command
    std::uint16_t messageId = 0; // of a response: that of the request it answers
    std::string sopClassUid;     // affected or requested
    std::string sopInstanceUid;
    bool hasDataset = false; // which must then be received next
    std::uint16_t status = 0;
    std::uint16_t completedSuboperations = 0;
    std::uint16_t failedSuboperations = 0;
    std::uint16_t warningSuboperations = 0;
};

inline constexpr std::chrono::hours WaitForEver(24 * 365);

// The toolkit's own functions for this read by recursion without a limit, so that any peer could end the program.
//
// They answer DIMSE_NODATAAVAILABLE when nothing comes within the limit, and at once when the association is cancelled;
// DUL_PEERREQUESTEDRELEASE and DUL_PEERABORTEDASSOCIATION when the peer ends the association.
OFCondition ReceiveMessage(DMDicomAssociation& association, std::chrono::milliseconds limit, DicomMessage& message);
OFCondition ReceiveDataset(DMDicomAssociation& association, std::chrono::milliseconds limit,
                           std::unique_ptr<DcmDataset>& dataset);

// For those who do not wait for the rest of a message: its command or data set, as far as it has come.
struct DicomPart {
    DUL_DATAPDV kind = DUL_COMMANDPDV;
    T_ASC_PresentationContextID contextId = 0; // none as long as nothing has come
    ReceivedData data;
    bool hasRoom = true; // else there is no data: the rest is taken only so that the association can go on

    OFCondition Add(const DUL_PDV& fragment); // fails when it does not belong here, or there is too much
};
// Hands on what the next packet contains, which must have come already.
OFCondition ReceiveFragments(DMDicomAssociation& association, const std::function<void(const DUL_PDV&)>& take);
OFCondition ReadCommand(DMDicomAssociation& association, DicomPart& part, DicomMessage& message);
DicomPart BeginDataset();
// EC_MemoryExhausted when there is no room for it.
OFCondition ReadDataset(DMDicomAssociation& association, DicomPart part, std::unique_ptr<DcmDataset>& dataset);
