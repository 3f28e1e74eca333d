#include "StudyDataModel/Images/ExaminationRecord.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/LoadedImage.h"

#include <dcmtk/dcmdata/dcuid.h>

#include <gtest/gtest.h>

TEST(ExaminationRecord, IsToldByItsKindOrItsName) {
    const struct {
        const char* storageClass;
        const char* series;
        const char* imageType;
        bool isRecord;
    } cases[] = {
        {UID_XRayRadiationDoseSRStorage, "", "", true},
        {UID_EnhancedSRStorage, "Radiation Dose Information", "", true},
        {UID_EnhancedSRStorage, "Findings", "", false},
        {UID_SecondaryCaptureImageStorage, "Dose Report", "", true},
        {UID_SecondaryCaptureImageStorage, "Dosisbericht", "", true},
        {UID_SecondaryCaptureImageStorage, "Rapport de dose", "", true},
        {UID_SecondaryCaptureImageStorage, "Patientenprotokoll", "DERIVED\\SECONDARY\\OTHER\\CT_SOM5 PROT", true},
        {UID_SecondaryCaptureImageStorage, "Zusammenfassung", "DERIVED\\SECONDARY\\DOSE_INFO", true},
        {UID_SecondaryCaptureImageStorage, "Mismatch Summary", "DERIVED\\SECONDARY", false},
        {UID_SecondaryCaptureImageStorage, "Nodules Low Dose Chest", "", false},
        {UID_CTImageStorage, "Thorax Dose 2", "", false},
        {UID_VLPhotographicImageStorage, "Dosimeter", "", false},
    };
    for (const auto& [storageClass, series, imageType, isRecord] : cases) {
        const auto image = LoadedImage(
            {{tag::SOPClassUID, storageClass}, {tag::SeriesDescription, series}, {tag::ImageType, imageType}});
        EXPECT_EQ(IsExaminationRecord(*image), isRecord) << series;
    }
}
