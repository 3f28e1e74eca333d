#pragma once

#include "StudyDataModel/Workflows/DMPACSWorkflow.h"
#include "StudyDataModel/Workflows/ImageIdentifiers.h"

// Asks the archive to delete an image. The element stays: whoever has deleted images queries the archive again.
class DMDeleteWorkflow : public DMPACSWorkflow {
public:
    DMDeleteWorkflow(DMQueryProfile profile, const DMDicomTreeElement& element); // throws when that is no image

private:
    void DoWork(DMDicomMessenger& messenger) override;
    bool NeedsElement() const override { return false; }

    const ImageIdentifiers image;
};
