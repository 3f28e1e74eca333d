#include "StudyDataModel/Images/DoseReport.h"

#include <dcmtk/dcmdata/dcuid.h>

#include <algorithm>

bool IsDoseReport(std::string_view storageClass) {
    constexpr std::string_view storageClasses[] = {
        UID_XRayRadiationDoseSRStorage, UID_EnhancedXRayRadiationDoseSRStorage,
        UID_RadiopharmaceuticalRadiationDoseSRStorage, UID_PatientRadiationDoseSRStorage};
    return std::ranges::find(storageClasses, storageClass) != std::end(storageClasses);
}
