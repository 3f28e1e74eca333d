#include "StudyDataModel/Workflows/DMPACSWorkflowProxy.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Tasks/DMDicomObserver.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Workflows/DMCMoveWorkflow.h"
#include "StudyDataModel/Workflows/DMCStoreWorkflow.h"
#include "StudyDataModel/Workflows/DMDeleteWorkflow.h"
#include "StudyDataModel/Workflows/DMFlatQueryWorkflow.h"
#include "StudyDataModel/Workflows/DMLoadImageWorkflow.h"
#include "StudyDataModel/Workflows/DMModifyWorkflow.h"
#include "StudyDataModel/Workflows/DMQueryWorkflow.h"
#include "StudyDataModel/Workflows/DMSetWorkflow.h"

namespace {

constexpr std::uint16_t progressActionType = 3;

void Post(DicomPostType pool, std::unique_ptr<DMSubjectTask> workflow, std::unique_ptr<DMDicomMessenger> messenger) {
    messenger->GetObserver().IncrementPending();
    auto request = std::make_unique<DMMethodRequest>(std::move(workflow), std::move(messenger));
    if (!DMDicomTasking::Instance().PostRequest(pool, std::move(request)))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "The archive operation could not be queued.\n");
}

} // namespace

void DMPACSWorkflowProxy::Query(DMDicomTreeElement& element, Observer observer, DMQueryProfile profile) {
    const DicomPostType pool = ChoosePool(element, profile.GetArchiveLocation());
    std::unique_ptr<DMSubjectTask> workflow;
    if (element.GetLevel() == level::Image)
        workflow = std::make_unique<DMLoadImageWorkflow>(std::move(profile));
    else
        workflow = std::make_unique<DMQueryWorkflow>(std::move(profile));
    Post(pool, std::move(workflow), std::make_unique<DMDicomMessenger>(&element, std::move(observer)));
}

void DMPACSWorkflowProxy::Set(DMDicomTreeElement& element, std::uint32_t tag, const std::string& value,
                              Observer observer, DMQueryProfile profile, DMMessengerSet::Merge merge) {
    Post(DicomPostType::Attributes, std::make_unique<DMSetWorkflow>(std::move(profile)),
         std::make_unique<DMMessengerSet>(&element, std::move(observer), tag, value, std::move(merge)));
}

void DMPACSWorkflowProxy::Move(DMDicomTreeElement& element, DMQueryProfile profile,
                               const std::string& destinationAeTitle, Observer observer) {
    Post(DicomPostType::Writing, std::make_unique<DMCMoveWorkflow>(std::move(profile), element),
         std::make_unique<DMMessengerCMove>(&element, std::move(observer), destinationAeTitle));
}

void DMPACSWorkflowProxy::Store(DMDicomTreeElement& element, bool releaseAfterwards, Observer observer,
                                DMQueryProfile profile) {
    Post(DicomPostType::Receivers, std::make_unique<DMCStoreWorkflow>(std::move(profile), element),
         std::make_unique<DMMessengerCStore>(&element, std::move(observer), releaseAfterwards));
}

void DMPACSWorkflowProxy::Delete(DMDicomTreeElement& element, Observer observer, DMQueryProfile profile) {
    Post(DicomPostType::Writing, std::make_unique<DMDeleteWorkflow>(std::move(profile), element),
         std::make_unique<DMMessengerDelete>(&element, std::move(observer)));
}

void DMPACSWorkflowProxy::FlatQuery(DMDicomTreeElement& element, Observer observer,
                                    std::vector<std::uint32_t> returnKeys, DMQueryProfile profile) {
    const DicomPostType pool = ChoosePool(element, profile.GetArchiveLocation());
    Post(pool, std::make_unique<DMFlatQueryWorkflow>(std::move(profile), std::move(returnKeys)),
         std::make_unique<DMDicomMessenger>(&element, std::move(observer)));
}

std::uint16_t DMPACSWorkflowProxy::Modify(std::uint16_t type, DMDataset* request, std::string& transactionUid,
                                          const DMArchiveLocation& location, std::unique_ptr<DMDataset>& response) {
    return DMModifyWorkflow(location).Modify(type, request, transactionUid, response);
}

std::uint16_t DMPACSWorkflowProxy::ModifyProgress(const std::string& transactionUid, const DMArchiveLocation& location,
                                                  std::unique_ptr<DMDataset>& response) {
    return DMModifyWorkflow(location).ModifyProgress(progressActionType, transactionUid, response);
}

DicomPostType DMPACSWorkflowProxy::ChoosePool(const DMDicomTreeElement& element, const DMArchiveLocation* location) {
    if (location && location->GetLocationType() == ArchiveLocationType::DicomDir)
        return DicomPostType::Medium;
    if (element.GetLevel() != level::Image)
        return DicomPostType::SingleSCU;
    return IsSingleThreadModality(element) ? DicomPostType::LargeImages : DicomPostType::MultiSCU;
}

bool DMPACSWorkflowProxy::IsSingleThreadModality(const DMDicomTreeElement& image) {
    if (image.GetLevel() != level::Image)
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Data object is invalid (LoadImageWorkflow)");
    constexpr std::string_view modalities[] = {"XA", "CR", "DX", "MG", "US"};
    const auto* series = image.GetParent();
    const auto modality = series ? series->GetAttributeValue(tag::Modality) : std::nullopt;
    return modality && std::ranges::find(modalities, *modality) != std::end(modalities);
}
