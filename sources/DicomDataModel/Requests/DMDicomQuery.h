#pragma once

#include "DicomDataModel/Requests/DMDicomAssociationCommand.h"

// Searches an archive, or a provider of work lists (C-FIND).
class DMDicomQuery : public DMDicomAssociationCommand {
public:
    using DMDicomAssociationCommand::DMDicomAssociationCommand;

    // The answers as they came. Where the archive takes no private attributes they leave these out, and private ones
    // that the request has a value for find nothing there. Throws LimitedAnswers when the archive has not told all.
    Datasets Query(DMDataset& request) override;

private:
    Datasets Search(DMDataset& request);
    Datasets Find(DMDataset& request);

    std::uint16_t lastStatus = 0;
    bool isLimited = false; // one of the last answers, by the archive
};
