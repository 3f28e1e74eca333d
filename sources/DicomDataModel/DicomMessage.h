#pragma once

#include "DicomDataModel/DMDicomAssociation.h"

#include <memory>

class DcmDataset;

// A message that has come on an association, as far as it is not data set. The toolkit's functions that receive
// messages read them by recursion without a limit, and so any peer could end the program; they also give no way to stop
// waiting.
struct DicomMessage {
    T_ASC_PresentationContextID presentationContextId = 0;
    std::uint16_t command = 0;   // T_DIMSE_Command
    std::uint16_t messageId = 0; // of a response: that of the request it answers
    std::string sopClassUid;     // affected or requested
    std::string sopInstanceUid;
    bool hasDataset = false; // must then be received next
    std::uint16_t status = 0;
    std::uint16_t completedSuboperations = 0;
    std::uint16_t failedSuboperations = 0;
    std::uint16_t warningSuboperations = 0;
};

inline constexpr int WaitForEver = -1;

// Wait so many seconds for the peer, then answer DIMSE_NODATAAVAILABLE. A cancelled association ends the waiting at
// once. Every other failure, and the peer's wish to release or abort the association, is a condition as well.
OFCondition ReceiveMessage(T_ASC_Association& association, int seconds, DicomMessage& message);
OFCondition ReceiveDataset(T_ASC_Association& association, int seconds, std::unique_ptr<DcmDataset>& dataset);
