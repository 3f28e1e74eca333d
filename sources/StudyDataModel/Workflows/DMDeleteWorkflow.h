#pragma once

#include "StudyDataModel/Workflows/DMPACSWorkflow.h"
#include "StudyDataModel/Workflows/ImageIdentifiers.h"

// Asks the archive to delete an image. The element stays: whoever has deleted images queries the archive again.
class DMDeleteWorkflow : public DMPACSWorkflow {
public:
    using DMPACSWorkflow::DMPACSWorkflow;

private:
    void ReadElement(const DMDicomTreeElement& element) override;
    void DoWork(DMDicomMessenger& messenger) override;

    ImageIdentifiers image;
};
