#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <algorithm>

namespace {

using VR = DMValueRepresentation;

// tag, name in the string table, value representation, kind, query usage, display, hanging-protocol class
const DMDicomTag patientTable[] = {
    {tag::PatientID, 3172, VR::LO, 0, 0, 1, 0},     {tag::PatientName, 3174, VR::PN, 0, 0, 1, 0},
    {tag::PatientSex, 3177, VR::CS, 0, 0, 1, 0},    {tag::PatientBirthDate, 3171, VR::DA, 0, 0, 1, 0},
    {tag::Allergies, 3108, VR::LO, 1, 0, 1, 0},     {tag::CurrentPatientLocation, 3113, VR::LO, 1, 0, 1, 0},
    {tag::VisitStatusID, 3263, VR::CS, 1, 0, 1, 0}, {tag::PatientInstitutionResidence, 3182, VR::LO, 1, 0, 1, 0},
    {tag::PatientSize, 3178, VR::DS, 1, 0, 1, 0},   {tag::PatientWeight, 3179, VR::DS, 1, 0, 1, 0},
    {tag::PatientAge, 3180, VR::AS, 1, 0, 2, 0},
};
const DMDicomTag studyTable[] = {
    {tag::StudyID, 3239, VR::SH, 1, 0, 1, 0},
    {tag::StudyInstanceUID, 3240, VR::UI, 1, 0, 2, 0},
    {tag::StudyDate, 3235, VR::DA, 0, 0, 1, 2},
    {tag::StudyTime, 3243, VR::TM, 0, 0, 1, 0},
    {tag::AccessionNumber, 3086, VR::SH, 0, 0, 1, 0},
    {tag::InstitutionName, 3145, VR::LO, 0, 0, 1, 0},
    {tag::ReferringPhysicianName, 3202, VR::PN, 0, 0, 1, 0},
    {tag::RequestingService, 3207, VR::LO, 0, 0, 1, 0},
    {tag::StudyStatusID, 3242, VR::ST, 0, 0, 1, 0},
    {tag::Diagnosed, 3114, VR::ST, 0, 0, 1, 0},
    {tag::StudyPriorityID, 3241, VR::ST, 1, 0, 1, 0},
    {tag::StudyDescription, 3238, VR::LO, 0, 0, 1, 3},
    {tag::ReceptionDate, 3195, VR::DA, 1, 0, 1, 0},
    {tag::ReceptionTime, 3196, VR::TM, 1, 0, 1, 0},
    {tag::NameOfPhysiciansReadingStudy, 3194, VR::LO, 1, 0, 1, 0},
    {tag::ModalitiesInStudy, 3156, VR::CS, 0, 0, 1, 0},
    {tag::RequestedProcedureDescription, 3191, VR::CS, 0, 0, 1, 3},
    {tag::StudyComments, 3234, VR::CS, 0, 0, 1, 3},
    {tag::RequestedContrastAgent, 3107, VR::CS, 1, 2, 2, 2},
    {tag::StudyType, 3251, VR::ST, 0, 0, 1, 0},
};
const DMDicomTag seriesTable[] = {
    {tag::SeriesInstanceUID, 3221, VR::UI, 1, 0, 2, 0},
    {tag::SeriesNumber, 3222, VR::IS, 1, 0, 1, 0},
    {tag::Modality, 3157, VR::CS, 0, 0, 1, 3},
    {tag::SeriesDescription, 3220, VR::LO, 0, 0, 1, 2},
    {tag::BodyPartExamined, 3095, VR::CS, 0, 0, 1, 3},
    {tag::StationName, 3233, VR::SH, 0, 0, 1, 1},
    {tag::Manufacturer, 3152, VR::CS, 1, 0, 2, 2},
    {tag::ManufacturerModelName, 3158, VR::CS, 1, 0, 2, 2},
    {tag::SeriesDate, 3219, VR::DA, 1, 0, 2, 2},
    {tag::SeriesTime, 3223, VR::TM, 1, 0, 2, 0},
    {tag::ViewCodeSequence, 3262, VR::SQ, 1, 2, 2, 2},
    {tag::ProtocolName, 3192, VR::CS, 1, 2, 2, 2},
    {tag::ImagePlane, 3141, VR::CS, 1, 2, 2, 2},
    {tag::NumberOfSeriesRelatedInstances, 3164, VR::IS, 1, 0, 1, 0},
    {tag::PerformingPhysicianName, 3183, VR::PN, 1, 2, 2, 0},
    {tag::PatientComments, 3181, VR::LT, 1, 2, 2, 0},
    {tag::ConvolutionKernel, 3111, VR::SH, 1, 4, 2, 2},
};
const DMDicomTag imageTable[] = {
    {tag::SOPInstanceUID, 3228, VR::UI, 1, 0, 2, 0},
    {tag::InstanceNumber, 3143, VR::IS, 1, 0, 1, 0},
    {tag::SOPClassUID, 3229, VR::UI, 1, 0, 2, 0},
    {tag::FileName, 3130, VR::ST, 1, 0, 1, 0},
    {tag::ContentTime, 3106, VR::TM, 1, 0, 1, 0},
    {tag::GraphAttribute, 3134, VR::ST, 1, 0, 2, 0},
    {tag::Transforms, 3250, VR::ST, 1, 0, 2, 0},
    {tag::PixPm, 3188, VR::ST, 1, 0, 2, 0},
    {tag::DiskNumber, 3116, VR::US, 1, 0, 1, 0},
    {tag::Archived, 3094, VR::ST, 1, 0, 1, 0},
    {tag::ImageLaterality, 3137, VR::CS, 1, 2, 2, 2},
    {tag::ImageOrientationPatient, 3139, VR::DS, 1, 2, 2, 2},
    {tag::ImagePlane, 3141, VR::CS, 1, 2, 2, 2},
    {tag::ImageType, 3142, VR::CS, 1, 2, 2, 2},
    {tag::EchoTime, 3121, VR::DS, 1, 2, 2, 2},
    {tag::RepetitionTime, 3205, VR::DS, 1, 2, 2, 2},
    {tag::ViewPosition, 3261, VR::CS, 1, 2, 2, 2},
    {tag::PatientOrientation, 3175, VR::CS, 1, 2, 2, 2},
    {tag::PatientPosition, 3176, VR::CS, 1, 2, 2, 2},
    {tag::Laterality, 3150, VR::CS, 1, 2, 2, 2},
    {tag::NumberOfFrames, 3163, VR::US, 1, 2, 2, 2},
    {tag::AcquisitionDeviceProcessingDescription, 3088, VR::LO, 1, 2, 2, 2},
    {tag::AcquisitionDeviceProcessingCode, 3087, VR::LO, 1, 2, 2, 2},
    {tag::ContentDate, 3103, VR::DA, 1, 0, 1, 0},
    {tag::ImageComments, 3136, VR::CS, 1, 0, 2, 2},
    {tag::ConceptNameCodeSequence, 3102, VR::SQ, 1, 2, 2, 0},
    {tag::CodeValue, 3099, VR::SH, 1, 2, 2, 0},
    {tag::CodingSchemeDesignator, 3097, VR::SH, 1, 2, 2, 0},
    {tag::CodingSchemeVersion, 3098, VR::SH, 1, 2, 2, 0},
    {tag::CodeMeaning, 3096, VR::LO, 1, 2, 1, 0},
    {tag::ReferencedPerformedProcedureStepSequence, 3201, VR::SQ, 1, 2, 2, 0},
    {tag::CurrentRequestedProcedureEvidenceSequence, 3112, VR::SQ, 1, 2, 2, 0},
    {tag::ReferencedSeriesSequence, 3197, VR::SQ, 1, 2, 2, 0},
    {tag::ReferencedSOPSequence, 3198, VR::SQ, 1, 2, 2, 0},
    {tag::ReferencedSOPClassUID, 3199, VR::UI, 1, 2, 2, 0},
    {tag::ReferencedSOPInstanceUID, 3200, VR::UI, 1, 2, 2, 0},
    {tag::ContentTemplateSequence, 3105, VR::SQ, 1, 2, 2, 0},
    {tag::MappingResource, 3155, VR::CS, 1, 2, 2, 0},
    {tag::TemplateIdentifier, 3099, VR::CS, 1, 2, 2, 0},
    {tag::ContentSequence, 3104, VR::SQ, 1, 2, 2, 0},
    {tag::ConceptCodeSequence, 3101, VR::SQ, 1, 2, 2, 0},
    {tag::RelationshipType, 3203, VR::CS, 1, 2, 2, 0},
    {tag::ValueType, 3259, VR::CS, 1, 2, 2, 0},
    {tag::TextValue, 3249, VR::UT, 1, 2, 1, 0},
    {tag::PersonName, 3184, VR::PN, 1, 2, 1, 0},
    {tag::IdenticalDocumentsSequence, 3135, VR::SQ, 1, 2, 2, 0},
    {tag::FeedbackSequence, 3129, VR::SQ, 1, 2, 2, 0},
    {tag::FeedbackItemName, 3127, VR::CS, 1, 2, 2, 0},
    {tag::FeedbackItemDescription, 3126, VR::LT, 1, 2, 2, 0},
    {tag::FeedbackItemValue, 3128, VR::US, 1, 2, 2, 0},
    {tag::ActionParameter1, 3210, VR::LT, 1, 2, 2, 0},
    {tag::ActionParameter2, 3211, VR::LT, 1, 2, 2, 0},
};

struct Level {
    int number;
    const char* name;
    std::uint32_t uniqueKey;
    std::span<const DMDicomTag> table;
};
const Level hierarchy[] = {
    {level::Patient, "Patient", tag::PatientID, patientTable},
    {level::Study, "Study", tag::StudyInstanceUID, studyTable},
    {level::Series, "Series", tag::SeriesInstanceUID, seriesTable},
    {level::Image, "Image", tag::SOPInstanceUID, imageTable},
};

const Level& GetLevel(int number) {
    const auto* found = std::ranges::find(hierarchy, number, &Level::number);
    if (found == std::end(hierarchy))
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Invalid hierarchy-level");
    return *found;
}

} // namespace

DMPACSMetaModel::DMPACSMetaModel() {
    for (const auto& level : hierarchy)
        AddLevel(level.number, level.name, level.table);
    RegisterDictionaryEntries();
}

const DMPACSMetaModel& DMPACSMetaModel::GetInstance() {
    static const DMPACSMetaModel instance;
    return instance;
}

int DMPACSMetaModel::GetChildLevel(int level) {
    return level > level::Image && level <= level::WorkList ? level - 1 : level::Image;
}

std::uint32_t DMPACSMetaModel::GetUniqueKeyTag(int level) {
    return GetLevel(level).uniqueKey;
}

bool DMPACSMetaModel::DiffersByStudy(std::uint32_t tag) {
    return tag == tag::PatientAge || tag == tag::PatientSize || tag == tag::PatientWeight;
}

std::span<const DMDicomTag> DMPACSMetaModel::GetTagTable(int level) {
    return GetLevel(level).table;
}

std::vector<const DMDicomTag*> DMPACSMetaModel::GetHangingProtocolTags(bool withDisplayOnly) const {
    std::vector<const DMDicomTag*> usable;
    for (const auto& level : hierarchy)
        std::ranges::copy_if(GetTagDefinitions(level.number), std::back_inserter(usable), [=](const auto* definition) {
            const int use = definition->hangingProtocolClass;
            return use == 1 || use == 3 || (use == 2 && withDisplayOnly);
        });
    return usable;
}
