#include "StudyDataModel/Images/Corrections.h"

#include "DicomDataModel/DataSets/DicomTags.h"

#include <gtest/gtest.h>

TEST(Corrections, AreValuesThatTheArchiveTellsOtherwise) {
    struct Case {
        std::uint32_t tag;
        const char* known;
        std::optional<std::string> present;
        const char* correction;
    };
    for (const auto& [tag, known, present, correction] :
         {Case{tag::PatientOrientation, "L\\F", "R\\F", "PatientOrientation: L\\F, now R\\F"},
          {tag::PatientOrientation, "L\\F", "L", ""}, // not all archives tell both
          {tag::StudyTime, "1600", "160000.000", ""},
          {tag::StudyTime, "1600", "0912", "StudyTime: 16:00, now 09:12"},
          {tag::AccessionNumber, "", "A1", "Accession Number: (none), now A1"},
          {tag::AccessionNumber, "A1", "", "Accession Number: A1, now (none)"},
          {tag::AccessionNumber, "A1", std::nullopt, ""},
          {tag::SeriesDescription, "Hip left", "", ""}}) // many archives do not tell it
        EXPECT_EQ(DescribeCorrection(tag, known, present).value_or(""), correction);
}
