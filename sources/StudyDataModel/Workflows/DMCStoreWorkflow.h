#pragma once

#include "StudyDataModel/Workflows/DMPACSWorkflow.h"

class DMDataset;

// Sends the data set of an image to an archive. Takes a DMMessengerCStore.
class DMCStoreWorkflow : public DMPACSWorkflow {
public:
    DMCStoreWorkflow(DMQueryProfile profile, const DMDicomTreeElement& element); // throws when that is no image

private:
    void DoWork(DMDicomMessenger& messenger) override;
    bool NeedsElement() const override { return false; }

    std::unique_ptr<DMDataset> CopyDataset() const;

    const std::shared_ptr<const DMDataset> source; // null when the image has not been loaded
};
