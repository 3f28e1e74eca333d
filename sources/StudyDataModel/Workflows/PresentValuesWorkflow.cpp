#include "StudyDataModel/Workflows/PresentValuesWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

using namespace std::chrono_literals;

PresentValuesWorkflow::PresentValuesWorkflow(DMQueryProfile profile, Tags tagsOfStudies, Tags tagsOfImages, Take take)
    : DMPACSWorkflow(std::move(profile)),
      tagsOfStudies(std::move(tagsOfStudies)),
      tagsOfImages(std::move(tagsOfImages)),
      take(std::move(take)) {}

const PresentValuesWorkflow::Tags& PresentValuesWorkflow::GetTags(int level) const {
    return level == level::Study ? tagsOfStudies : tagsOfImages;
}

void PresentValuesWorkflow::ReadElement(const DMDicomTreeElement& patient) {
    for (DMDicomTreeElement* const study : patient.GetSelectedChildren()) {
        QueryCriteria ofStudy{DMDicomAttribute(tag::QueryRetrieveLevel, "STUDY")};
        AddQueryCriterion(ofStudy, tag::StudyInstanceUID, *study);
        questions.push_back({study, level::Study, std::move(ofStudy)});
        for (DMDicomTreeElement* const series : study->GetSelectedChildren()) {
            QueryCriteria ofImages{DMDicomAttribute(tag::QueryRetrieveLevel, "IMAGE")};
            AddQueryCriterion(ofImages, tag::StudyInstanceUID, *study);
            AddQueryCriterion(ofImages, tag::SeriesInstanceUID, *series);
            ofImages.emplace_back(tag::SOPInstanceUID);
            questions.push_back({series, level::Image, std::move(ofImages)});
        }
    }
}

void PresentValuesWorkflow::DoWork(DMDicomMessenger&) {
    for (const Question& question : questions)
        Ask(question);
}

void PresentValuesWorkflow::Ask(const Question& question) {
    DMDataset request;
    for (const auto tag : GetTags(question.level))
        request.SetValue(tag, "");
    AddCriteriaToDataset(question.criteria, request);
    Connect(DicomCommandKind::Query);
    facade.LimitSilence(5s);
    const auto keyTag = DMPACSMetaModel::GetUniqueKeyTag(question.level);
    std::map<std::string, Values> answers;
    for (const auto& answer : facade.Query(request))
        for (const auto tag : GetTags(question.level))
            if (const auto value = ReadAnswer(*answer, tag); value && !value->empty())
                answers[ReadAnswer(*answer, keyTag).value_or("")][tag] = *value;
    UseElement(question.element, [&](DMDicomTreeElement& element) {
        for (DMDicomTreeElement* const about : element.GetDescendants(question.level))
            if (const auto found = answers.find(about->GetAttributeValue(keyTag).value_or("")); found != answers.end())
                take(*about, found->second);
    });
}
