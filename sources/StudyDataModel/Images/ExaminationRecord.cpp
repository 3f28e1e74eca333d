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

// The protocol of an MR, as one maker stores it beside each examination
bool IsScanProtocol(const DMImage& report) {
    return report.GetAttributeValue(tag::ImageType).value_or("").ends_with("CSA REPORT");
}

} // namespace

bool IsScreenCapture(std::string_view storageClass) {
    return storageClass == UID_SecondaryCaptureImageStorage ||
           storageClass.starts_with(UID_SecondaryCaptureImageStorage ".");
}

bool IsExaminationRecord(const DMImage& report) {
    constexpr std::string_view storageClasses[] = {UID_XRayRadiationDoseSRStorage,
                                                   UID_EnhancedXRayRadiationDoseSRStorage,
                                                   UID_RadiopharmaceuticalRadiationDoseSRStorage,
                                                   UID_PatientRadiationDoseSRStorage,
                                                   UID_PlannedImagingAgentAdministrationSRStorage,
                                                   UID_PerformedImagingAgentAdministrationSRStorage,
                                                   UID_ProcedureLogStorage,
                                                   UID_AcquisitionContextSRStorage};
    const std::string storageClass = report.GetAttributeValue(tag::SOPClassUID).value_or("");
    return std::ranges::find(storageClasses, storageClass) != std::end(storageClasses) ||
           (report.IsStructuredReport() && report.GetDataset() && (HasTitleOfRecord(report) || IsScanProtocol(report)));
}
