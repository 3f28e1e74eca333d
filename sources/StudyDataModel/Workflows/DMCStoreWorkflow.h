#pragma once

#include "StudyDataModel/Workflows/DMPACSWorkflow.h"

// Sends the data set of an image to an archive. Takes a DMMessengerCStore.
class DMCStoreWorkflow : public DMPACSWorkflow {
public:
    using DMPACSWorkflow::DMPACSWorkflow;

private:
    void ReadElement(const DMDicomTreeElement& element) override;
    void DoWork(DMDicomMessenger& messenger) override;

    std::unique_ptr<DMDataset> dataset; // a copy: the user-interface thread goes on working with the image
};
