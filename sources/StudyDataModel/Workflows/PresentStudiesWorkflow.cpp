#include "StudyDataModel/Workflows/PresentStudiesWorkflow.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"

using namespace std::chrono_literals;

PresentStudiesWorkflow::PresentStudiesWorkflow(DMQueryProfile profile, Take take)
    : DMQueryWorkflow(std::move(profile)), take(std::move(take)) {
    LimitSilence(5s);
    asksForChanges = true;
}

void PresentStudiesWorkflow::DoWork(DMDicomMessenger& messenger) {
    std::vector<ElementPointer> studies;
    UseElement(messenger.GetSourceElement(), [&](const DMDicomTreeElement& patient) {
        for (const auto& study : patient.GetChildren())
            studies.emplace_back(study.get());
    });
    for (const auto& study : studies) {
        QueryTree(study);
        UseElement(study, take);
    }
}
