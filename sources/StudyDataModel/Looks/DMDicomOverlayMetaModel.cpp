#include "StudyDataModel/Looks/DMDicomOverlayMetaModel.h"

#include "DicomDataModel/DataSets/DicomTags.h"

namespace {

using VR = DMValueRepresentation;

// tag, name in the string table, value representation, kind, query usage, display, hanging-protocol class
const DMDicomTag overlayTable[] = {
    {tag::PatientID, 3172, VR::LO, 0, 0, 1, 0},
    {tag::PatientName, 3174, VR::PN, 0, 0, 1, 0},
    {tag::PatientSex, 3177, VR::CS, 0, 0, 1, 0},
    {tag::PatientBirthDate, 3171, VR::DA, 0, 0, 1, 0},
    {tag::AccessionNumber, 3086, VR::SH, 0, 0, 1, 0},
    {tag::InstitutionName, 3145, VR::LO, 0, 0, 1, 0},
    {tag::Laterality, 3150, VR::CS, 0, 0, 1, 0},
    {tag::ImageLaterality, 3137, VR::CS, 0, 0, 1, 0},
    {tag::PatientOrientation, 3175, VR::CS, 0, 0, 1, 0},
    {tag::PatientPosition, 3176, VR::CS, 0, 0, 1, 0},
    {tag::RequestedContrastAgent, 3107, VR::CS, 0, 0, 1, 0},
    {tag::EchoTime, 3121, VR::CS, 0, 0, 1, 0},
    {tag::RepetitionTime, 3205, VR::CS, 0, 0, 1, 0},
    {tag::InstanceNumber, 3143, VR::IS, 0, 0, 1, 0},
    {tag::Modality, 3157, VR::CS, 0, 0, 1, 0},
    {tag::SeriesNumber, 3222, VR::IS, 0, 0, 1, 0},
    {tag::SeriesDate, 3219, VR::DA, 0, 0, 1, 0},
    {tag::SeriesTime, 3223, VR::TM, 0, 0, 1, 0},
    {tag::SeriesDescription, 3220, VR::LO, 0, 0, 1, 0},
    {tag::StationName, 3233, VR::SH, 0, 0, 1, 0},
    {tag::StudyDate, 3235, VR::DA, 0, 0, 1, 0},
    {tag::StudyTime, 3243, VR::TM, 0, 0, 1, 0},
    {tag::StudyDescription, 3238, VR::LO, 0, 0, 1, 0},
    {tag::ViewPosition, 3261, VR::CS, 0, 0, 1, 0},
    {tag::AcquisitionDate, 3089, VR::DA, 0, 0, 1, 0},
    {tag::AcquisitionMatrix, 3090, VR::US, 0, 0, 1, 0},
    {tag::AcquisitionTime, 3091, VR::TM, 0, 0, 1, 0},
    {tag::AngioFlag, 3092, VR::CS, 0, 0, 1, 0},
    {tag::PerformingPhysicianName, 3183, VR::PN, 0, 0, 1, 0},
    {tag::ContrastBolusAgent, 3109, VR::LO, 0, 0, 1, 0},
    {tag::ContrastBolusVolume, 3110, VR::DS, 0, 0, 1, 0},
    {tag::EchoNumbers, 3119, VR::IS, 0, 0, 1, 0},
    {tag::EchoTrainLength, 3122, VR::IS, 0, 0, 1, 0},
    {tag::ExposureTime, 3125, VR::IS, 0, 0, 1, 0},
    {tag::Exposure, 3124, VR::IS, 0, 0, 1, 0},
    {tag::FlipAngle, 3132, VR::DS, 0, 0, 1, 0},
    {tag::GantryDetectorTilt, 3133, VR::DS, 0, 0, 1, 0},
    {tag::ImageComments, 3136, VR::LT, 0, 0, 1, 0},
    {tag::ImageOrientationPatient, 3140, VR::DS, 0, 0, 1, 0},
    {tag::InstitutionalDepartmentName, 3146, VR::LO, 0, 0, 1, 0},
    {tag::InversionTime, 3148, VR::DS, 0, 0, 1, 0},
    {tag::KVP, 3149, VR::DS, 0, 0, 1, 0},
    {tag::MagnificationType, 3151, VR::CS, 0, 0, 1, 0},
    {tag::Manufacturer, 3152, VR::LO, 0, 0, 1, 0},
    {tag::ManufacturerModelName, 3154, VR::LO, 0, 0, 1, 0},
    {tag::MRAcquisitionType, 3159, VR::CS, 0, 0, 1, 0},
    {tag::NumberOfAverages, 3162, VR::DS, 0, 0, 1, 0},
    {tag::OperatorsName, 3165, VR::PN, 0, 0, 1, 0},
    {tag::PatientComments, 3170, VR::LT, 0, 0, 1, 0},
    {tag::PatientAge, 3169, VR::AS, 0, 0, 1, 0},
    {tag::InPlanePhaseEncodingDirection, 3185, VR::CS, 0, 0, 1, 0},
    {tag::PhaseNumber, 3186, VR::IS, 0, 0, 1, 0},
    {tag::Polarity, 3190, VR::CS, 0, 0, 1, 0},
    {tag::PulseRepetitionFrequency, 3193, VR::UL, 0, 0, 1, 0},
    {tag::SequenceName, 3218, VR::SH, 0, 0, 1, 0},
    {tag::SliceLocation, 3225, VR::DS, 0, 0, 1, 0},
    {tag::SliceThickness, 3227, VR::DS, 0, 0, 1, 0},
    {tag::SpacingBetweenSlices, 3230, VR::DS, 0, 0, 1, 0},
    {tag::SpatialResolution, 3232, VR::DS, 0, 0, 1, 0},
    {tag::WindowCenter, 3264, VR::DS, 0, 0, 1, 0},
    {tag::WindowWidth, 3268, VR::DS, 0, 0, 1, 0},
    {tag::DistanceSourceToDetector, 3117, VR::DS, 0, 0, 1, 0},
    {tag::XRayTubeCurrent, 3270, VR::IS, 0, 0, 1, 0},
    {tag::FilterType, 3131, VR::SH, 0, 0, 1, 0},
    {tag::ContentTime, 3106, VR::TM, 0, 0, 1, 0},
    {tag::StudyID, 3239, VR::SH, 0, 0, 1, 0},
};

} // namespace

DMDicomOverlayMetaModel::DMDicomOverlayMetaModel() {
    AddLevel(1, "DicomOverlayDataModel", overlayTable);
}

const DMDicomOverlayMetaModel& DMDicomOverlayMetaModel::GetInstance() {
    static const DMDicomOverlayMetaModel instance;
    return instance;
}

bool IsDecimalOverlayTag(std::uint32_t tag) {
    return tag != tag::WindowCenter && tag != tag::WindowWidth &&
           DMDicomOverlayMetaModel::GetInstance().GetTagValueRepresentation(tag) == VR::DS;
}
