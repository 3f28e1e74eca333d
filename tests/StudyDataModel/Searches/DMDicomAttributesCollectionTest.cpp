#include "StudyDataModel/Searches/DMDicomAttributesCollection.h"

#include "DicomDataModel/DataSets/DicomTags.h"

#include <gtest/gtest.h>

TEST(DMDicomAttributesCollection, KeepsItsOrderAndFindsTheFirstOfATag) {
    const DMDicomAttributesCollection collection("", {DMDicomAttribute(tag::StudyDate, "20040115"),
                                                      DMDicomAttribute(tag::Modality, "CT"),
                                                      DMDicomAttribute(tag::StudyDate, "20031231")});
    const auto copy = collection;

    EXPECT_EQ(copy.GetName(), "UnspecifiedDicomAttributesCollection");
    EXPECT_EQ(copy.GetAttributes(), collection.GetAttributes());
    EXPECT_EQ(copy.GetAttributeDisplayValue(tag::StudyDate), "2004-01-15");
    EXPECT_EQ(copy.GetAttributeDisplayValue(tag::PatientID), std::nullopt);
}
