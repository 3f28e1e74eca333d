#include "StudyDataModel/Images/ExaminationRecord.h"

#include "DicomDataModel/DataSets/DMDataset.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "Platform/Texts/TextCase.h"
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

// Whatever language the scanner speaks
bool HasTypeOfRecord(const DMImage& page) {
    const std::string type = page.GetAttributeValue(tag::ImageType).value_or("");
    return type.ends_with(" PROT") || type.ends_with("DOSE_INFO");
}

// "Dose Report", "Dosisbericht", "Rapport de dose". A low dose is a way to scan.
bool HasNameOfRecord(std::string_view seriesDescription) {
    const std::string name = " " + platform::ToUpper(seriesDescription);
    const auto has = [&](std::string_view part) { return name.find(part) != name.npos; };
    constexpr std::string_view parts[] = {" DOSE", " DOSI", "EXAM SUMMARY", "PATIENT PROTOCOL", "PHOENIXZIPREPORT"};
    return std::ranges::any_of(parts, has) && !has("LOW DOSE");
}

bool IsReport(std::string_view storageClass) {
    return storageClass.starts_with("1.2.840.10008.5.1.4.1.1.88.");
}

} // namespace

bool IsScreenCapture(std::string_view storageClass) {
    return storageClass == UID_SecondaryCaptureImageStorage ||
           storageClass.starts_with(UID_SecondaryCaptureImageStorage ".");
}

bool IsExaminationRecord(std::string_view storageClass, std::string_view seriesDescription) {
    constexpr std::string_view storageClasses[] = {UID_XRayRadiationDoseSRStorage,
                                                   UID_EnhancedXRayRadiationDoseSRStorage,
                                                   UID_RadiopharmaceuticalRadiationDoseSRStorage,
                                                   UID_PatientRadiationDoseSRStorage,
                                                   UID_PlannedImagingAgentAdministrationSRStorage,
                                                   UID_PerformedImagingAgentAdministrationSRStorage,
                                                   UID_ProcedureLogStorage,
                                                   UID_AcquisitionContextSRStorage};
    return std::ranges::find(storageClasses, storageClass) != std::end(storageClasses) ||
           ((IsReport(storageClass) || IsScreenCapture(storageClass)) && HasNameOfRecord(seriesDescription));
}

bool IsExaminationRecord(const DMImage& image) {
    const std::string storageClass = image.GetAttributeValue(tag::SOPClassUID).value_or("");
    return IsExaminationRecord(storageClass,
                               image.GetAttributeValue(tag::SeriesDescription, Relatives::All).value_or("")) ||
           (IsReport(storageClass) && image.GetDataset() && HasTitleOfRecord(image)) ||
           (IsScreenCapture(storageClass) && HasTypeOfRecord(image));
}
