#include "StudyDataModel/Searches/WorklistTags.h"

#include "DicomDataModel/DataSets/DicomTags.h"

#include <algorithm>

namespace {

constexpr std::uint32_t scheduledProcedureStepTags[] = {
    tag::Modality,
    tag::ScheduledStationAETitle,
    tag::ScheduledProcedureStepStartDate,
    tag::ScheduledProcedureStepStartTime,
    tag::ScheduledProcedureStepDescription,
    tag::ScheduledProcedureStepID,
    tag::CommentsOnTheScheduledProcedureStep,
};

struct TagPair {
    std::uint32_t study;
    std::uint32_t worklist;
};
constexpr TagPair counterparts[] = {
    {tag::StudyDate, tag::ScheduledProcedureStepStartDate},
    {tag::StudyTime, tag::ScheduledProcedureStepStartTime},
    {tag::StudyDescription, tag::ScheduledProcedureStepDescription},
};

std::uint32_t Translate(std::uint32_t tag, std::uint32_t TagPair::*from, std::uint32_t TagPair::*to) {
    const auto* found = std::ranges::find(counterparts, tag, from);
    return found == std::end(counterparts) ? tag : found->*to;
}

} // namespace

bool IsScheduledProcedureStepTag(std::uint32_t tag) {
    return std::ranges::find(scheduledProcedureStepTags, tag) != std::end(scheduledProcedureStepTags);
}

std::uint32_t ToWorklistTag(std::uint32_t studyTag) {
    return Translate(studyTag, &TagPair::study, &TagPair::worklist);
}

std::uint32_t FromWorklistTag(std::uint32_t worklistTag) {
    return Translate(worklistTag, &TagPair::worklist, &TagPair::study);
}
