#pragma once

#include "StudyDataModel/Workflows/DMQueryWorkflow.h"

// Asks the archive anew about studies that were listed before: whether they are diagnosed, whose they are, and for all
// that is below them. They are children of a patient beside the work list, who has his values, and they their UIDs
// alone.
class PresentStudiesWorkflow : public DMQueryWorkflow {
public:
    // Gets each study as soon as all of it has come, on the user-interface thread.
    using Take = std::function<void(DMDicomTreeElement& study)>;

    PresentStudiesWorkflow(DMQueryProfile profile, Take take);

private:
    void DoWork(DMDicomMessenger& messenger) override;

    const Take take;
};
