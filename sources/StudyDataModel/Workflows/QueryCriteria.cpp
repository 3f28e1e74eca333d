#include "StudyDataModel/Workflows/QueryCriteria.h"

#include "DicomDataModel/DMDataset.h"
#include "DicomDataModel/DMDicomDictionary.h"
#include "DicomDataModel/DicomFormat.h"
#include "DicomDataModel/DicomTags.h"
#include "LumedraInfrastructure/DMException.h"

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

void AddCriteriaToDataset(const QueryCriteria& criteria, DMDataset& request) {
    for (const auto& criterion : criteria) {
        std::string value = criterion.GetValue(), time;
        if (criterion.HasTag(tag::StudyDate) && ExpandRelativeDate(value, time))
            request.SetValue(tag::StudyTime, time);
        if (DMDicomDictionary::FindValueRepresentation(criterion.GetTag()) == DMValueRepresentation::TM)
            std::erase(value, ':'); // search filters hold times as people write them
        request.SetValue(criterion.GetTag(), value);
    }
}
