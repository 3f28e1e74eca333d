#pragma once

#include "DicomDataModel/Requests/DMDicomAssociationCommand.h"

// Makes an archive send images to a peer of its own, which may be this workstation (C-MOVE).
class DMDicomCMove : public DMDicomAssociationCommand {
public:
    using DMDicomAssociationCommand::DMDicomAssociationCommand;

    // Returns when the archive has sent them all, and throws when one of them could not be sent. The identifiers must
    // hold the Patient ID too: strict archives find nothing without it. An archive that is out of resources is asked
    // again for some seconds, and then fails with FUNCTION_FAILED.
    void CMove(DMDataset& identifiers, const std::string& destinationAeTitle) override;
    int GetResponseCount() const override { return responseCount; } // images sent by the last call

private:
    DicomMessage Move(DMDataset& identifiers, const std::string& destinationAeTitle);

    int responseCount = 0;
};
