#pragma once

#include "DicomDataModel/DMDicomAssociationCommand.h"

// Searches an archive, or a provider of work lists (C-FIND).
class DMDicomQuery : public DMDicomAssociationCommand {
public:
    using DMDicomAssociationCommand::DMDicomAssociationCommand;

    Datasets Query(DMDataset& request) override; // the answers as they came

private:
    Datasets Find(DMDataset& request);
};
