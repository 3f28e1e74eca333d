#pragma once

#include "Integration/PacsConnect/DMPCAGUI.h"
#include "Integration/PacsConnect/DMPCASpeechStarter.h"
#include "Integration/PacsConnect/DMPacsConnection.h"

// All that one command of an information system, or one barcode, orders.
class PacsConnectOrder {
public:
    explicit PacsConnectOrder(DMLumedraDoc& document)
        : connection(document), speechStarter(document), document(document) {}

    std::vector<std::string> workLists; // as XML
    DMPCAGUI windowActions;             // in place of all that follows
    bool opensStudies = false;
    DMPacsConnection connection;
    bool startsDictation = false;
    DMPCASpeechStarter speechStarter;

    bool IsEmpty() const { // as when only a question comes
        return workLists.empty() && !windowActions.IsAnyRequested() && !opensStudies && !startsDictation;
    }
    // Not while another order is carried out, nor while the user is busy with what would go. A dictation that is in the
    // way of another one he may give up then.
    bool IsPossible() const;
    DMErrorCode Execute();

private:
    bool ReplacesImages() const;
    DMErrorCode CarryOut();

    DMLumedraDoc& document;
};
