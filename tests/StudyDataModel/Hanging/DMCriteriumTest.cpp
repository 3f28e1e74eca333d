#include "StudyDataModel/Hanging/DMCriterium.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Hanging/DMCriteriumCollection.h"
#include "StudyDataModel/Images/DMImage.h"

#include <gtest/gtest.h>

using enum CriteriumOperator;

TEST(DMCriterium, MatchesValuesOfImages) {
    struct Case {
        std::uint32_t tag;
        CriteriumOperator criteriumOperator;
        std::vector<std::string> values;
        std::string imageValue;
        bool matches, matchesExactly;
    };
    const Case cases[] = {
        // Without values everything matches.
        {tag::Modality, None, {}, "CT", true, true},
        {tag::Modality, NotEqual, {}, "", true, true},
        {tag::Modality, None, {"CT"}, "CT", false, false},
        {tag::Modality, static_cast<CriteriumOperator>(9), {"CT"}, "CT", false, false},
        {tag::Modality, IsEqual, {"mr", "ct"}, "CT", true, false},
        {tag::Modality, NotEqual, {"mr", "ct"}, "CT", false, true},
        {tag::StudyDate, IsEqual, {"2004-01-15"}, "20040115", true, true},
        // Texts are ordered as texts, numbers as numbers.
        {tag::StudyDescription, GreaterThan, {"1000"}, "450", true, true},
        {tag::StudyDescription, LessThan, {"1000"}, "0999", true, true},
        {tag::StudyDescription, GreaterOrEqual, {"abc"}, "ABC", true, true},
        {tag::StudyDescription, GreaterOrEqual, {"10", "20"}, "20", false, false},
        {tag::EchoTime, GreaterThan, {"50"}, "102", true, true},
        {tag::EchoTime, LessThan, {"50"}, "102", false, false},
        {tag::EchoTime, GreaterThan, {"2.5"}, "2.75", true, true},
        {tag::EchoTime, GreaterOrEqual, {"50"}, "50.0", true, true},
        {tag::EchoTime, LessOrEqual, {"50"}, "50.5", false, false},
        {tag::EchoTime, IsEqual, {"50"}, "50.0", true, true},
        {tag::InstanceNumber, IsEqual, {"7"}, "7", true, true},
        // Absent values.
        {tag::EchoTime, GreaterThan, {"50"}, "", false, false},
        {tag::NumberOfFrames, LessThan, {"5"}, "null", true, true},
        {tag::NumberOfFrames, GreaterThan, {"5"}, "NULL", false, false},
        {tag::ProtocolName, Contains, {"t2", "t1"}, "T1 SE AXIAL", true, false},
        {tag::ProtocolName, ContainsNot, {"t2", "t1"}, "T1 SE AXIAL", false, true},
        {tag::ProtocolName,
         Contains,
         {"SCH\xC3\x84"
          "DEL"},
         "sch\xC3\xA4"
         "del",
         true,
         false},
        {tag::ProtocolName, Contains, {""}, "T1", true, true},
        {tag::ProtocolName, Contains, {""}, "", false, false},
        {tag::ProtocolName, ContainsNot, {"T1"}, "", true, true},
    };
    for (const auto& [tag, criteriumOperator, values, imageValue, matches, matchesExactly] : cases) {
        const DMCriterium criterium(tag, criteriumOperator, values);
        const DMDicomAttribute attribute(tag, imageValue);
        const auto what =
            GetOperatorName(criteriumOperator) + " " + (values.empty() ? "" : values[0]) + ": " + imageValue;
        EXPECT_EQ(criterium.Matches(attribute, false), matches) << what;
        EXPECT_EQ(criterium.Matches(attribute, true), matchesExactly) << what << ", exactly";
    }
    EXPECT_THROW(DMCriterium(0x00090001, IsEqual, {"1"}).Matches(DMDicomAttribute(0x00090001, "1"), false),
                 DMException);
}

TEST(DMCriterium, KnowsTheWordsForStudies) {
    DMCriterium criterium(tag::StudyDate, IsEqual, {"2004-01-15"});
    EXPECT_FALSE(criterium.HasRecencyValue());
    criterium.AddValue("");
    criterium.SetValue(1, "SecondMostRecent");
    EXPECT_TRUE(criterium.HasRecencyValue());
    EXPECT_EQ(criterium.GetValueRecencyCode(1), 3);
    EXPECT_EQ(criterium.GetValueRecencyCode(0), 0);
    EXPECT_THROW(criterium.GetValue(2), DMException);
    EXPECT_THROW(criterium.SetValue(2, ""), DMException);
}

TEST(CriteriumNames, FollowTheirCodes) {
    const auto operators = GetOperatorNames();
    ASSERT_EQ(operators.size(), 8u);
    for (int code = 1; code <= 8; ++code) {
        EXPECT_EQ(GetOperatorName(static_cast<CriteriumOperator>(code)), operators[static_cast<std::size_t>(code - 1)]);
        EXPECT_EQ(GetRecencyCode(GetRecencyName(code)), code);
    }
    EXPECT_EQ(GetOperatorName(Contains), "Contains");
    EXPECT_EQ(GetOperatorName(static_cast<CriteriumOperator>(9)), "");
    EXPECT_EQ(GetRecencyCode("SECONDMOSTRECENT"), 3);
    EXPECT_EQ(GetRecencyCode("Most Recent"), 0);
    EXPECT_EQ(GetRecencyCode(""), 0);
    EXPECT_EQ(GetRecencyName(0), "");
    EXPECT_EQ(GetPlaneNames(), (std::vector<std::string>{"AXIAL", "CORONAL", "SAGITTAL"}));
    EXPECT_EQ(GetPlaneName(ImagePlane::Sagittal), "SAGITTAL");
    EXPECT_EQ(GetPlaneName(ImagePlane::Unknown), "");
}

TEST(DMCriteriumCollection, TheFirstCriteriumOfATagCounts) {
    DMCriteriumCollection collection;
    EXPECT_EQ(collection.GetName(), "UnspecifiedCriteriumCollection");
    collection.AddCriterium(DMCriterium(tag::Modality, "CT"));
    collection.AddCriterium(DMCriterium(tag::Modality, "MR"));
    collection.AddCriterium(DMCriterium(tag::StudyDate));
    EXPECT_EQ(collection.GetNumberOfCriteria(), 3u);
    EXPECT_EQ(collection.GetCriteriumByTag(tag::Modality).GetValue(0), "CT");
    collection.GetCriteriumByTag(tag::Modality) = DMCriterium(tag::Modality, "US");
    EXPECT_EQ(collection.GetCriteriumAt(0).GetValue(0), "US");
    collection.RemoveCriterium(tag::Modality);
    EXPECT_EQ(collection.GetCriterium(tag::Modality)->GetValue(0), "MR");

    collection.RemoveCriterium(tag::PatientName);
    collection.RemoveCriteriumAt(2);
    EXPECT_EQ(collection.GetNumberOfCriteria(), 2u);
    EXPECT_EQ(collection.IndexOfTag(tag::PatientName), -1);
    EXPECT_EQ(collection.GetCriterium(tag::PatientName), nullptr);
    EXPECT_THROW(collection.GetCriteriumByTag(tag::PatientName), DMException);
    EXPECT_THROW(collection.GetCriteriumAt(2), DMException);
}
