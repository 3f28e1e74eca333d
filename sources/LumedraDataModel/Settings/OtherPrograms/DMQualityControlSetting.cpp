#include "LumedraDataModel/Settings/OtherPrograms/DMQualityControlSetting.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/WorkList/DMPACSMetaModel.h"

#include <cstdio>

namespace {

constexpr DWORD shortestInactivity = 60000;
constexpr DWORD defaultInactivity = 600000;

constexpr DWORD defaultTags[] = {
    tag::PatientID,
    tag::PatientName,
    tag::PatientSex,
    tag::PatientBirthDate,
    tag::StudyDate,
    tag::AccessionNumber,
    tag::StudyDescription,
    tag::ReferringPhysicianName,
    tag::SeriesDescription,
    tag::BodyPartExamined,
    tag::PerformingPhysicianName,
    tag::PatientComments,
    tag::ViewPosition,
    tag::PatientOrientation,
    tag::ImageLaterality,
};

bool IsUnknown(DWORD dicomTag) {
    if (DMPACSMetaModel::GetInstance().FindTagDefinition(dicomTag))
        return false;
    char text[100];
    std::snprintf(text, sizeof text, "Invalid DICOM tag in QC config with value 0x%x (DICOM tag is skipped).\n",
                  dicomTag);
    LogTrace(LogLevel::Info, text);
    return true;
}

} // namespace

bool DMQualityControlSetting::Load() {
    SetDefaults();
    DMRecordSetting::Load();
    std::erase_if(configuration.tags, IsUnknown);
    configuration.inactivityDuration = std::max(configuration.inactivityDuration, shortestInactivity);
    return true;
}

void DMQualityControlSetting::SetDefaults() {
    configuration.tags.assign(std::begin(defaultTags), std::end(defaultTags));
    configuration.inactivityDuration = defaultInactivity;
}

void DMQualityControlSetting::ExchangeMembers(DMRegistryRecord& record) {
    record.Exchange("InactivityDuration", configuration.inactivityDuration);
    record.Exchange("Tags", configuration.tags);
}
