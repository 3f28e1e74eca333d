#pragma once

#include "DicomDataModel/DataSets/DicomTags.h"

namespace tag {

inline constexpr std::uint32_t OtherPatientNames = 0x00101001;
inline constexpr std::uint32_t MedicalAlerts = 0x00102000;
inline constexpr std::uint32_t AdditionalPatientHistory = 0x001021B0;
inline constexpr std::uint32_t PregnancyStatus = 0x001021C0;
inline constexpr std::uint32_t LastMenstrualDate = 0x001021D0;

} // namespace tag

// What images tell of a patient besides who he is. Devices copy it from the order, also from that of somebody else. His
// weight and size are not among it: they are typed for whoever is examined.
struct PersonalValue {
    std::uint32_t tag;
    const char* name;
};
inline constexpr PersonalValue personalData[] = {
    {tag::Allergies, "Contrast Allergies"},      {tag::MedicalAlerts, "Medical Alerts"},
    {tag::PatientComments, "Patient Comments"},  {tag::AdditionalPatientHistory, "Patient History"},
    {tag::PregnancyStatus, "Pregnancy Status"},  {tag::LastMenstrualDate, "Last Menstrual Date"},
    {tag::OtherPatientIDs, "Other Patient IDs"}, {tag::OtherPatientNames, "Other Patient Names"},
};
