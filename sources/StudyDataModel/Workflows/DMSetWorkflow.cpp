#include "StudyDataModel/Workflows/DMSetWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/Network/DMDicomErrorCode.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <condition_variable>
#include <mutex>

using namespace std::chrono_literals;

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
    attribute = DMDicomAttribute(order.tag, order.value);
    if (order.merge)
        StoreMerged(order.merge);
    else
        Store();
}

void DMSetWorkflow::Store() {
    Connect(GetCommandKind(attribute.GetTag()));
    DMDataset request;
    AddCriteriaToDataset(criteria, request);
    request.SetValue(attribute.GetTag(), attribute.GetValue());
    facade.NAction(criteria.back().GetValue(), &request);
}

// Somebody else may have asked before we wrote, and overwrite it. It takes him as long as us: when as much time has
// passed again he has done so, and the archive shows it.
void DMSetWorkflow::StoreMerged(const DMMessengerSet::Merge& merge) {
    constexpr int mostTries = 5;
    Connect(GetCommandKind(attribute.GetTag())); // an archive that cannot store it says so here
    for (int count = 0; count < mostTries; ++count) {
        const auto start = std::chrono::steady_clock::now();
        const std::string present = QueryPresentValue();
        const auto merged = merge(present);
        attribute.SetValue(merged.value_or(present));
        if (!merged)
            return;
        Store();
        Pause(std::chrono::steady_clock::now() - start);
    }
    throw DMException(DMDicomErrorCode::COMMAND_FAILED,
                      "Others change it at the same time, or the archive does not keep it as it is stored.");
}

// Whatever keeps the archive from answering: what it has must not be overwritten unseen.
std::string DMSetWorkflow::QueryPresentValue() {
    try {
        return AskForPresentValue();
    } catch (const DMException& exception) {
        const DMErrorCode& code = exception.GetErrorCode();
        if (IsCancelled() || code == DMDicomErrorCode::ARCHIVE_NOT_FOUND || code == DMDicomErrorCode::OBJECT_NOT_FOUND)
            throw;
        throw DMException(code == DMDicomErrorCode::ARCHIVE_TIMEOUT ? code : DMDicomErrorCode::COMMAND_FAILED,
                          "It does not tell what others have stored there.\n" + exception.GetDescription());
    }
}

std::string DMSetWorkflow::AskForPresentValue() {
    auto value = AskForPresentValue(ancestors);
    if (!value && !ancestors.empty()) // quality control may have moved it to another study or series
        value = AskForPresentValue({});
    if (!value)
        throw DMException(DMDicomErrorCode::OBJECT_NOT_FOUND, "The archive does not have it any more.");
    return *value;
}

std::optional<std::string> DMSetWorkflow::AskForPresentValue(const QueryCriteria& parents) {
    DMDataset request;
    request.SetValue(attribute.GetTag(), "");
    if (attribute.HasTag(tag::GraphAttribute))
        request.SetValue(tag::PixPm, "");
    AddCriteriaToDataset(parents, request);
    AddCriteriaToDataset(criteria, request);
    const DMDicomAttribute& key = criteria.back();
    Connect(DicomCommandKind::Query);
    facade.LimitSilence(20s);
    for (const auto& answer : facade.Query(request)) {
        if (answer->FindValue(key.GetTag()) != key.GetValue())
            continue;
        calibration = answer->FindValue(tag::PixPm).value_or("");
        if (auto value = answer->FindValue(attribute.GetTag()))
            return value;
        throw DMException(DMDicomErrorCode::COMMAND_FAILED, "");
    }
    return std::nullopt;
}

void DMSetWorkflow::Pause(std::chrono::steady_clock::duration time) const {
    std::mutex lock;
    std::unique_lock guard(lock);
    std::condition_variable_any().wait_for(guard, GetStopToken(), time, [] { return false; });
}

void DMSetWorkflow::UpdateElement(DMDicomTreeElement& element) {
    element.SetAttribute(attribute);
    if (!calibration.empty())
        element.SetAttributeValue(tag::PixPm, calibration);
}
