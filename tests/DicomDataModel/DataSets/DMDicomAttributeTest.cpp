#include "DicomDataModel/DataSets/DMDicomAttribute.h"

#include "DicomDataModel/DataSets/DMDicomDictionary.h"
#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"

#include <gtest/gtest.h>

TEST(DMDicomAttribute, ValuesAreShownAsPeopleReadThem) {
    struct Case {
        std::uint32_t tag;
        const char* stored;
        const char* shown;
    };
    const Case cases[] = {
        {tag::PatientName, "DOE^JOHN ", "Doe, John"},
        {tag::StudyDate, "20040115", "2004-01-15"},
        {tag::StudyTime, "143015.123", "14:30:15"},
        {tag::StudyTime, "14", "14H"},
        {tag::InstanceNumber, "7", "00007"},
        {tag::SeriesNumber, "7", "7"},
        {tag::StudyDescription, "Chest  ", "Chest"},
        {tag::GraphAttribute, "N", "N"}, // private, but known from the start
    };
    for (const auto& [tag, stored, shown] : cases)
        EXPECT_EQ(DMDicomAttribute(tag, stored).GetDisplayValue(), shown);
    EXPECT_THROW(DMDicomAttribute(0x00091234, "x").GetDisplayValue(), DMException);
}

TEST(DMDicomAttribute, NumbersCompareByValueAndTextsByLetters) {
    struct Case {
        std::uint32_t tag;
        const char* value;
        const char* other;
        int result;
    };
    const Case cases[] = {
        {tag::EchoTime, "102", "50", 1},
        {tag::SliceLocation, "-12.5", "-12.25", -1},
        {tag::SliceThickness, "1.50", "1.5", 0},
        {tag::InstanceNumber, "7", "10", -1},
        {tag::Rows, "512", "1024", -1},
        {0x00189087, "1000", "50.5", 1}, // Diffusion b-value, FD
        {tag::PixelSpacing, "0.5\\0.5", "0.5\\0.25", 1},
        {tag::EchoTime, "50", "short", -1}, // no numbers on both sides
        {tag::PatientID, "102", "50", -1},
        {tag::PatientName, "DOE^JOHN", "Doe, John", 0},
        {tag::Modality, "CT", "CTA", -1},
    };
    for (const auto& [tag, value, other, result] : cases)
        EXPECT_EQ(DMDicomAttribute(tag, value).Compare(other), result) << value << " and " << other;
}

TEST(DMDicomAttribute, EqualsItsCopy) {
    const DMDicomAttribute name(tag::PatientName, "DOE^JOHN");
    EXPECT_EQ(name, DMDicomAttribute(name));
    EXPECT_EQ(name, DMDicomAttribute(tag::PatientName, "Doe^John"));
    EXPECT_FALSE(name == DMDicomAttribute(tag::OperatorsName, "DOE^JOHN"));
}

TEST(DMDicomDictionary, KeepsTheFirstEntryOfATag) {
    DMDicomDictionary::AddDicomTag(tag::Rows, DMValueRepresentation::LO, "Other name");
    EXPECT_EQ(DMDicomDictionary::GetValueRepresentation(tag::Rows), DMValueRepresentation::US);
    EXPECT_EQ(DMDicomDictionary::GetTagName(tag::Rows), "Rows");

    EXPECT_THROW(DMDicomDictionary::GetValueRepresentation(0x00111234), DMException);
    DMDicomDictionary::AddDicomTag(0x00111234, DMValueRepresentation::SL, "New");
    EXPECT_EQ(DMDicomDictionary::GetValueRepresentation(0x00111234), DMValueRepresentation::SL);
    EXPECT_THROW(DMDicomDictionary::GetValueRepresentation(0x00020001), DMException); // OB
}
