#include "StudyDataModel/Images/ExaminationRecord.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/Images/DMImage.h"

#include <dcmtk/dcmdata/dcuid.h>

#include <algorithm>

namespace {

// Many machines store theirs as an ordinary report, which only its title tells.
bool HasTitleOfRecord(const DMImage& report) {
    constexpr std::string_view titles[] = {
        "113701", // X-ray radiation dose
        "113500", // radiopharmaceutical radiation dose
        "128401", // patient radiation dose
        "121120", // cath lab procedure log
    };
    std::string title;
    report.GetDataset()->GetSequenceItemString(tag::ConceptNameCodeSequence, tag::CodeValue, title);
    return std::ranges::find(titles, title) != std::end(titles);
}

// MR scanners of one maker add it to every study, without a title.
bool IsScanProtocol(const DMImage& report) {
    return report.GetAttributeValue(tag::SeriesDescription, Relatives::All) == "PhoenixZIPReport";
}

} // namespace

bool IsExaminationRecord(std::string_view storageClass) {
    constexpr std::string_view storageClasses[] = {UID_XRayRadiationDoseSRStorage,
                                                   UID_EnhancedXRayRadiationDoseSRStorage,
                                                   UID_RadiopharmaceuticalRadiationDoseSRStorage,
                                                   UID_PatientRadiationDoseSRStorage,
                                                   UID_PlannedImagingAgentAdministrationSRStorage,
                                                   UID_PerformedImagingAgentAdministrationSRStorage,
                                                   UID_ProcedureLogStorage,
                                                   UID_AcquisitionContextSRStorage};
    return std::ranges::find(storageClasses, storageClass) != std::end(storageClasses);
}

bool IsExaminationRecord(const DMImage& report) {
    return IsExaminationRecord(report.GetAttributeValue(tag::SOPClassUID).value_or("")) || HasTitleOfRecord(report) ||
           IsScanProtocol(report);
}
