#include "archive/Objects/QueryLevels.h"

#include "archive/Objects/Matching.h"
#include "archive/Objects/PrivateAttributes.h"

#include <set>

namespace archive {

namespace {

const QueryLevel levels[] = {{"PATIENT", DCM_PatientID},
                             {"STUDY", DCM_StudyInstanceUID},
                             {"SERIES", DCM_SeriesInstanceUID},
                             {"IMAGE", DCM_SOPInstanceUID}};

// Attributes that no object holds: they sum up the values of another one over all objects of an entity.
struct Sum {
    DcmTagKey attribute;
    DcmTagKey entity;
    DcmTagKey summed;
    bool isList; // of the different values; else it is their number
};

const Sum allSums[] = {
    {DCM_NumberOfPatientRelatedStudies, DCM_PatientID, DCM_StudyInstanceUID, false},
    {DCM_NumberOfPatientRelatedSeries, DCM_PatientID, DCM_SeriesInstanceUID, false},
    {DCM_NumberOfPatientRelatedInstances, DCM_PatientID, DCM_SOPInstanceUID, false},
    {DCM_NumberOfStudyRelatedSeries, DCM_StudyInstanceUID, DCM_SeriesInstanceUID, false},
    {DCM_NumberOfStudyRelatedInstances, DCM_StudyInstanceUID, DCM_SOPInstanceUID, false},
    {DCM_NumberOfSeriesRelatedInstances, DCM_SeriesInstanceUID, DCM_SOPInstanceUID, false},
    {DCM_ModalitiesInStudy, DCM_StudyInstanceUID, DCM_Modality, true},
    {DCM_SOPClassesInStudy, DCM_StudyInstanceUID, DCM_SOPClassUID, true},
};

std::string Join(const std::set<std::string>& values) {
    std::string list;
    for (const auto& value : values)
        list += (list.empty() ? "" : "\\") + value;
    return list;
}

// The keys that the attributes of an object can be compared with.
Record Criteria(const Record& keys) {
    auto criteria = keys;
    for (const auto& tag : {DCM_QueryRetrieveLevel, DCM_SpecificCharacterSet, attribute::MaximumMatches})
        criteria.values.erase(tag);
    for (const auto& sum : allSums) {
        const auto key = criteria.values.extract(sum.attribute);
        if (!key.empty() && sum.isList && !key.mapped().empty())
            criteria.values[sum.summed] = key.mapped();
    }
    return criteria;
}

} // namespace

const QueryLevel* FindQueryLevel(const std::string& name) {
    const auto level =
        std::ranges::find_if(levels, [&](const QueryLevel& candidate) { return candidate.name == name; });
    return level == std::end(levels) ? nullptr : level;
}

bool RemoveExtraKeys(Record& keys, const QueryLevel& level, ExtraKeys use) {
    if (use == ExtraKeys::Match)
        return true;
    const DcmTagKey ofSeries[] = {DCM_Modality, DCM_StationName, DCM_BodyPartExamined, DCM_SeriesDescription};
    const bool isAboutStudies = level.key == DCM_PatientID || level.key == DCM_StudyInstanceUID;
    const auto isExtra = [&](const auto& key) {
        const auto& tag = key.first;
        return tag.getGroup() % 2 == 1 || (isAboutStudies && std::ranges::find(ofSeries, tag) != std::end(ofSeries)) ||
               (use == ExtraKeys::Ignore && tag == DCM_ModalitiesInStudy);
    };
    const bool isAnyCondition =
        std::ranges::any_of(keys.values, [&](const auto& key) { return isExtra(key) && !key.second.empty(); });
    std::erase_if(keys.values, isExtra);
    return use == ExtraKeys::Ignore || !isAnyCondition;
}

std::vector<ObjectPointer> FindEntities(const std::vector<ObjectPointer>& objects, const QueryLevel& level,
                                        const Record& keys) {
    const auto criteria = Criteria(keys);
    std::set<std::string> found;
    std::vector<ObjectPointer> entities;
    for (const auto& object : objects) {
        const auto& key = object->attributes.Value(level.key);
        if (!found.contains(key) && Matches(criteria, object->attributes)) {
            found.insert(key);
            entities.push_back(object);
        }
    }
    return entities;
}

AnswerMaker::AnswerMaker(const std::vector<ObjectPointer>& objects, const QueryLevel& level, const Record& query)
    : queryLevel(level), keys(query) {
    for (const auto& sum : allSums) {
        if (!keys.values.contains(sum.attribute))
            continue;
        std::map<std::string, std::set<std::string>> different;
        for (const auto& object : objects)
            different[object->attributes.Value(sum.entity)].insert(object->attributes.Value(sum.summed));
        for (const auto& [entity, values] : different)
            sums[sum.attribute][entity] = sum.isList ? Join(values) : std::to_string(values.size());
    }
}

Record AnswerMaker::Make(const StoredObject& entity) const {
    auto answer = SelectKeys(keys, entity.attributes);
    for (const auto& sum : allSums)
        if (const auto values = sums.find(sum.attribute); values != sums.end())
            answer.values[sum.attribute] = values->second.at(entity.attributes.Value(sum.entity));
    answer.values.erase(attribute::MaximumMatches);
    answer.values[DCM_QueryRetrieveLevel] = queryLevel.name;
    answer.values[DCM_SpecificCharacterSet] = entity.attributes.Value(DCM_SpecificCharacterSet);
    return answer;
}

} // namespace archive
