#include "StudyDataModel/Images/ExaminationRecord.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "StudyDataModel/LoadedImage.h"

#include <dcmtk/dcmdata/dctk.h>

#include <gtest/gtest.h>

TEST(ExaminationRecord, IsToldByItsKindOrItsTitle) {
    const struct {
        const char* storageClass;
        const char* title;
        bool isRecord;
    } cases[] = {{UID_XRayRadiationDoseSRStorage, "", true},
                 {UID_EnhancedSRStorage, "113701", true},
                 {UID_EnhancedSRStorage, "18748-4", false},
                 {UID_EnhancedSRStorage, "", false}};
    for (const auto& [storageClass, title, isRecord] : cases) {
        const auto report = LoadedImage({{tag::SOPClassUID, storageClass}});
        DcmItem* code = nullptr;
        report->GetDataset()->GetDcmDataset()->findOrCreateSequenceItem(DCM_ConceptNameCodeSequence, code);
        code->putAndInsertString(DCM_CodeValue, title);
        EXPECT_EQ(IsExaminationRecord(*report), isRecord) << storageClass << " " << title;
    }
}
