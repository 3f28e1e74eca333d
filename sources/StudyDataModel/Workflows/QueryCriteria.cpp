#include "StudyDataModel/Workflows/QueryCriteria.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DMDicomDictionary.h"
#include "DicomDataModel/DataSets/DicomFormat.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "DicomDataModel/DataSets/Person.h"
#include "DicomDataModel/DataSets/QueryMatching.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <cstdio>

bool HasCriterion(const QueryCriteria& criteria, std::uint32_t tag) {
    return std::ranges::find(criteria, tag, &DMDicomAttribute::GetTag) != criteria.end();
}

void AddQueryCriterion(QueryCriteria& criteria, std::uint32_t tag, const DMDicomTreeElement& element,
                       Relatives relatives) {
    const auto value = element.GetAttributeValue(tag, relatives, ValueForm::Stored);
    if (!value)
        ThrowMissingKey(tag);
    criteria.emplace_back(tag, *value);
}

void ThrowMissingKey(std::uint32_t tag) {
    char text[64];
    std::snprintf(text, sizeof text, "Wrong Tag ( %08x ) for Query Criteria", tag);
    throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, text);
}

bool IsCondition(const DMDicomAttribute& key) {
    return !key.HasTag(tag::QueryRetrieveLevel) && !key.HasTag(tag::MaximumNumberOfMatches) &&
           key.GetValue().find_first_not_of('*') != std::string::npos;
}

std::optional<std::string> ReadAnswer(const DMDataset& answer, std::uint32_t tag) {
    try {
        auto value = answer.FindValue(tag);
        if (tag == tag::PatientName && value && HasLostItsLetters(*value))
            value->clear();
        return value;
    } catch (const DMException& exception) {
        LogException(LogLevel::Warn, exception);
        return std::nullopt;
    }
}

std::optional<bool> Meets(const DMDataset& answer, const DMDicomAttribute& condition) {
    const auto value = ReadAnswer(answer, condition.GetTag());
    const bool isOfSeries = DMPACSMetaModel::GetInstance().FindLevelOfTag(condition.GetTag()) == level::Series;
    if (!value || (value->empty() && isOfSeries))
        return std::nullopt;
    return MeetsCondition(*value, condition);
}

bool SpeaksAgainst(const DMDataset& answer, const QueryCriteria& conditions) {
    return std::ranges::any_of(conditions, [&](const auto& condition) { return Meets(answer, condition) == false; });
}

bool BeginsToday(const std::string& dateRange) {
    std::string today = "TODAY", time;
    ExpandRelativeDate(today, time);
    return dateRange.starts_with(today);
}

void AddCriteriaToDataset(const QueryCriteria& criteria, DMDataset& request) {
    for (const auto& criterion : criteria) {
        std::string value = criterion.GetValue(), time;
        if (criterion.HasTag(tag::StudyDate) && ExpandRelativeDate(value, time) && BeginsToday(value))
            request.SetValue(tag::StudyTime, time);
        if (DMDicomDictionary::FindValueRepresentation(criterion.GetTag()) == DMValueRepresentation::TM)
            std::erase(value, ':'); // search filters hold times as people write them
        request.SetValue(criterion.GetTag(), value);
    }
}
