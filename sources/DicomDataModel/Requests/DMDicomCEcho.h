#pragma once

#include "DicomDataModel/Requests/DMDicomAssociationCommand.h"

// Asks a peer whether it is there (C-ECHO).
class DMDicomCEcho : public DMDicomAssociationCommand {
public:
    using DMDicomAssociationCommand::DMDicomAssociationCommand;

    virtual void Echo(); // throws when no answer comes within 30 seconds
    int GetResponseCount() const override { return responseCount; }

private:
    int responseCount = 0; // of all calls
};
