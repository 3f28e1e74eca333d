#pragma once

#include "DicomDataModel/Requests/DMDicomAssociationCommand.h"

// Sends a data set to an archive (C-STORE). When this returns, the archive has said that it keeps it.
class DMDicomCStore : public DMDicomAssociationCommand {
public:
    DMDicomCStore(DMDicomConnection& connection, DicomCommandKind kind);

    void CStore(DMDataset& dataset, bool releaseAfterwards) override;
    int GetResponseCount() const override { return responseCount; } // data sets stored

private:
    void Store(DMDataset& dataset);

    int responseCount = 0;
};
