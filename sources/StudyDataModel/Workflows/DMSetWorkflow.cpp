#include "StudyDataModel/Workflows/DMSetWorkflow.h"

#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DMDicomErrorCode.h"
#include "DicomDataModel/DMDicomTreeElement.h"
#include "DicomDataModel/DicomTags.h"
#include "LumedraInfrastructure/DMException.h"
#include "LumedraInfrastructure/Log.h"
#include "StudyDataModel/DMPACSMetaModel.h"

namespace {

// As the archive's service has it, which keeps attributes of patients with their studies.
std::string GetLevelKey(int level) {
    switch (level) {
    case level::Patient:
    case level::Study:
        return "STUDY";
    case level::Series:
        return "SERIES";
    case level::Image:
        return "IMAGE";
    default:
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "DMPACSWorkflow::PrepareSetCriteria");
    }
}

// Those that the archive keeps with the image's presentation.
DicomCommandKind GetCommandKind(std::uint32_t tag) {
    const bool belongsToPresentation = tag == tag::GraphAttribute || tag == tag::Transforms || tag == tag::PixPm;
    return belongsToPresentation ? DicomCommandKind::SetImageAttributes : DicomCommandKind::SetAttributes;
}

} // namespace

void DMSetWorkflow::ReadElement(const DMDicomTreeElement& element) {
    criteria = {DMDicomAttribute(tag::QueryRetrieveLevel, GetLevelKey(element.GetLevel()))};
    AddQueryCriterion(criteria, DMPACSMetaModel::GetUniqueKeyTag(element.GetLevel()), element);
    for (const int level : {level::Study, level::Series})
        if (const auto tag = DMPACSMetaModel::GetUniqueKeyTag(level);
            level > element.GetLevel() && element.HasAttribute(tag, Relatives::Ancestors))
            AddQueryCriterion(ancestors, tag, element, Relatives::Ancestors);
}

void DMSetWorkflow::DoWork(DMDicomMessenger& messenger) {
    const auto& order = dynamic_cast<DMMessengerSet&>(messenger);
    attribute = DMDicomAttribute(order.tag, order.merge ? order.merge(QueryPresentValue(order.tag)) : order.value);
    Connect(GetCommandKind(order.tag));
    DMDataset request;
    AddCriteriaToDataset(criteria, request);
    request.SetValue(order.tag, attribute.GetValue());
    facade.NAction(criteria.back().GetValue(), &request);
}

// Archives that refuse the question can still store the answer.
std::string DMSetWorkflow::QueryPresentValue(std::uint32_t tag) {
    const DMDicomAttribute& key = criteria.back();
    std::string value;
    try {
        Connect(DicomCommandKind::Query);
        DMDataset request;
        request.SetValue(tag, "");
        AddCriteriaToDataset(ancestors, request);
        AddCriteriaToDataset(criteria, request);
        for (const auto& answer : facade.Query(request)) {
            std::string answeredKey;
            answer->GetValueString(key.GetTag(), answeredKey);
            if (answeredKey == key.GetValue())
                answer->GetValueString(tag, value);
        }
    } catch (const DMException& exception) {
        if (IsCancelled() || exception.GetErrorCode() == DMDicomErrorCode::ARCHIVE_NOT_FOUND)
            throw; // nothing can be stored now
        LogException(LogLevel::Warn, exception);
    }
    return value;
}

void DMSetWorkflow::UpdateElement(DMDicomTreeElement& element) {
    element.SetAttribute(attribute);
}
