#include "StudyDataModel/Workflows/PresentStudiesWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"

using namespace std::chrono_literals;

PresentStudiesWorkflow::PresentStudiesWorkflow(DMQueryProfile profile, Take take)
    : DMQueryWorkflow(std::move(profile)), take(std::move(take)) {
    LimitSilence(5s);
}

void PresentStudiesWorkflow::DoWork(DMDicomMessenger& messenger) {
    std::vector<ElementPointer> studies;
    UseElement(messenger.GetSourceElement(), [&](const DMDicomTreeElement& patient) {
        for (const auto& study : patient.GetChildren())
            studies.emplace_back(study.get());
    });
    for (const auto& study : studies) {
        AskForMark(study);
        QueryTree(study);
        UseElement(study, take);
    }
}

void PresentStudiesWorkflow::AskForMark(const ElementPointer& study) {
    QueryCriteria question{DMDicomAttribute(tag::QueryRetrieveLevel, "STUDY"), DMDicomAttribute(tag::Diagnosed)};
    UseElement(study, [&](const auto& element) { AddQueryCriterion(question, tag::StudyInstanceUID, element); });
    for (const auto& answer : Query(question))
        if (const auto mark = ReadAnswer(*answer, tag::Diagnosed))
            UseElement(study, [&](auto& element) { element.SetAttributeValue(tag::Diagnosed, *mark); });
}
