#include "StudyDataModel/Workflows/DMSetWorkflow.h"

#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DMDicomTreeElement.h"
#include "DicomDataModel/DicomTags.h"
#include "LumedraInfrastructure/DMException.h"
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
}

void DMSetWorkflow::DoWork(DMDicomMessenger& messenger) {
    const auto& order = dynamic_cast<DMMessengerSet&>(messenger);
    attribute = DMDicomAttribute(order.tag, order.value);
    Connect(GetCommandKind(order.tag));
    DMDataset request;
    AddCriteriaToDataset(criteria, request);
    request.SetValue(order.tag, order.value);
    facade.NAction(criteria.back().GetValue(), &request);
}

void DMSetWorkflow::UpdateElement(DMDicomTreeElement& element) {
    element.SetAttribute(attribute);
}
