#include "StudyDataModel/WorkList/GetPatientNames.h"

#include "StudyDataModel/TreeBuilder.h"

#include <gtest/gtest.h>

TEST(GetPatientNames, TellsEachNameOnceAlsoWhenOneBeginsLikeAnother) {
    DMDicomTreeElement patient(level::Patient);
    patient.SetAttributeValue(tag::PatientName, "Doe^Anna");
    EXPECT_EQ(GetPatientNames(patient, NamedBy::AllStudies), "Doe, Anna");
    for (const char* const name : {"Doe^Anna", "Doe^Ann", "Doe^Anna"})
        Add(patient, {{tag::PatientName, name}});
    patient.GetChildren()[1]->SetSelected(true, false, false);
    EXPECT_EQ(GetPatientNames(patient, NamedBy::AllStudies), "Doe, Anna / Doe, Ann");
    EXPECT_EQ(GetPatientNames(patient, NamedBy::SelectedStudies), "Doe, Ann");
}
