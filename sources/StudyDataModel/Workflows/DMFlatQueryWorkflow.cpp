#include "StudyDataModel/Workflows/DMFlatQueryWorkflow.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/Searches/WorklistTags.h"

namespace {

constexpr int resultLevel = 1; // results are outside the tree of patients and studies

void PutStepValue(DMDataset& request, std::uint32_t tag, const std::string& value) {
    request.SetSequenceItemString(tag::ScheduledProcedureStepSequence, tag, value);
}

} // namespace

DMFlatQueryWorkflow::DMFlatQueryWorkflow(DMQueryProfile profile, std::vector<std::uint32_t> returnKeys)
    : DMPACSWorkflow(std::move(profile)), returnKeys(std::move(returnKeys)) {}

void DMFlatQueryWorkflow::DoWork(DMDicomMessenger& messenger) {
    Connect(DicomCommandKind::Query);
    DMDataset request;
    PutReturnKeys(request);
    const QueryCriteria criteria = GetCriteria();
    for (const auto& criterion : criteria)
        PutCriterion(request, criterion);
    try {
        for (const auto& response : facade.Query(request))
            if (!IsOfOtherOrder(*response, criteria))
                results.push_back(CreateResult(*response));
    } catch (const DMException& exception) {
        if (IsCancelled())
            throw;
        LogException(LogLevel::Error, exception);
        UseElement(messenger.GetSourceElement(), [](DMDicomTreeElement& element) { element.RemoveAllChildren(); });
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Failed To Query\n" + exception.GetDescription());
    }
}

void DMFlatQueryWorkflow::UpdateElement(DMDicomTreeElement& element) {
    element.SetChildren(std::move(results));
}

bool DMFlatQueryWorkflow::IsWorklistServer() const {
    return profile.GetArchiveLocation()->GetLocationType() == ArchiveLocationType::WorklistServer;
}

bool DMFlatQueryWorkflow::BelongsToStep(std::uint32_t tag) const {
    return IsWorklistServer() && IsScheduledProcedureStepTag(tag);
}

void DMFlatQueryWorkflow::PutReturnKeys(DMDataset& request) const {
    for (const auto key : returnKeys)
        if (BelongsToStep(key))
            PutStepValue(request, key, "");
        else
            request.SetValue(key, "");
}

void DMFlatQueryWorkflow::PutCriterion(DMDataset& request, const DMDicomAttribute& criterion) const {
    std::string value = criterion.GetValue(), time;
    if (!BelongsToStep(criterion.GetTag())) {
        request.PutAttribute(criterion);
        return;
    }
    if (criterion.HasTag(tag::ScheduledProcedureStepStartDate) && ExpandRelativeDate(value, time) && BeginsToday(value))
        PutStepValue(request, tag::ScheduledProcedureStepStartTime, time);
    PutStepValue(request, criterion.GetTag(), value);
}

QueryCriteria DMFlatQueryWorkflow::GetCriteria() const {
    QueryCriteria criteria = profile.GetSearchAttributes(true);
    if (profile.GetArchiveLocation()->GetLocationType() != ArchiveLocationType::Archive)
        return criteria;
    if (!HasCriterion(criteria, tag::QueryRetrieveLevel))
        criteria.emplace_back(tag::QueryRetrieveLevel, "STUDY");
    const bool isAboutImages = std::ranges::any_of(criteria, [](const auto& criterion) {
        return criterion.HasTag(tag::QueryRetrieveLevel) && criterion.GetValue() == "IMAGE";
    });
    if (!isAboutImages) // of which a CT may have thousands
        criteria.emplace_back(tag::MaximumNumberOfMatches, "500");
    return criteria;
}

// Work-list servers need not search by the accession number. Some answer with the orders of everybody.
bool DMFlatQueryWorkflow::IsOfOtherOrder(const DMDataset& response, const QueryCriteria& criteria) const {
    return IsWorklistServer() && std::ranges::any_of(criteria, [&](const auto& criterion) {
               return criterion.HasTag(tag::AccessionNumber) && IsCondition(criterion) &&
                      Meets(response, criterion) != true;
           });
}

std::unique_ptr<DMDicomTreeElement> DMFlatQueryWorkflow::CreateResult(const DMDataset& response) const {
    auto result = std::make_unique<DMDicomTreeElement>(resultLevel);
    result->SetCharacterSet(ReadAnswer(response, tag::SpecificCharacterSet).value_or(""));
    for (const auto key : returnKeys) {
        const auto tag = IsWorklistServer() ? ToWorklistTag(key) : key;
        std::string value;
        const auto found = BelongsToStep(tag)
                               ? response.GetSequenceItemString(tag::ScheduledProcedureStepSequence, tag, value)
                               : response.GetValueString(tag, value);
        if (found == DMBasicErrorCode::SUCCESS) // archives leave out what a study does not have
            result->SetAttributeValue(tag, value);
    }
    return result;
}
