#include "StudyDataModel/DMDicomModalityMetaModel.h"

#include "DicomDataModel/DicomTags.h"

#include <algorithm>

namespace {

using VR = DMValueRepresentation;

// tag, name in the string table, value representation, kind, query usage, display, hanging-protocol class
const DMDicomTag requestedProcedureTable[] = {
    {tag::PatientID, 3172, VR::LO, 0, 0, 1, 0},
    {tag::PatientName, 3174, VR::PN, 0, 0, 1, 0},
    {tag::PatientSex, 3177, VR::CS, 0, 0, 1, 0},
    {tag::PatientBirthDate, 3171, VR::DA, 0, 0, 1, 0},
    {tag::AccessionNumber, 3086, VR::SH, 0, 0, 1, 0},
    {tag::ReferringPhysicianName, 3202, VR::PN, 0, 0, 1, 0},
    {tag::StudyInstanceUID, 3240, VR::UI, 1, 0, 2, 0},
    {tag::RequestedProcedureDescription, 3191, VR::LO, 0, 0, 1, 0},
    {tag::InstitutionalDepartmentName, 3144, VR::LO, 0, 0, 1, 0},
    {tag::RequestedProcedureID, 3206, VR::SH, 0, 0, 1, 0},
    {tag::PlacerOrderNumberImagingServiceRequest, 3189, VR::LO, 0, 0, 1, 0},
};
const DMDicomTag scheduledProcedureStepTable[] = {
    {tag::Modality, 3157, VR::CS, 0, 0, 1, 0},
    {tag::ScheduledStationAETitle, 3216, VR::AE, 0, 0, 1, 0},
    {tag::ScheduledProcedureStepStartDate, 3214, VR::DA, 0, 0, 1, 0},
    {tag::ScheduledProcedureStepStartTime, 3215, VR::TM, 0, 0, 1, 0},
    {tag::ScheduledProcedureStepDescription, 3212, VR::LO, 1, 0, 1, 0},
    {tag::ScheduledProcedureStepID, 3213, VR::SH, 0, 0, 1, 0},
    {tag::CommentsOnTheScheduledProcedureStep, 3100, VR::LT, 1, 0, 1, 0},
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

DMDicomModalityMetaModel::DMDicomModalityMetaModel() {
    AddLevel(1, "RequestedProcedure", requestedProcedureTable);
    RegisterDictionaryEntries();
}

const DMDicomModalityMetaModel& DMDicomModalityMetaModel::GetInstance() {
    static const DMDicomModalityMetaModel instance;
    return instance;
}

bool DMDicomModalityMetaModel::IsScheduledProcedureStepTag(std::uint32_t tag) {
    return std::ranges::find(scheduledProcedureStepTable, tag, &DMDicomTag::tag) !=
           std::end(scheduledProcedureStepTable);
}

std::uint32_t DMDicomModalityMetaModel::ToWorklistTag(std::uint32_t studyTag) {
    return Translate(studyTag, &TagPair::study, &TagPair::worklist);
}

std::uint32_t DMDicomModalityMetaModel::FromWorklistTag(std::uint32_t worklistTag) {
    return Translate(worklistTag, &TagPair::worklist, &TagPair::study);
}
