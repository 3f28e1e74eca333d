#include "WorklistViewer/QualityControl/Actions/IsCorrected.h"

#include "DicomDataModel/DataSets/DicomTags.h"

#include <gtest/gtest.h>

TEST(IsCorrected, WhatTheArchiveTellsOtherwise) {
    struct Case {
        std::uint32_t tag;
        const char *known, *present;
        bool isCorrected;
    };
    for (const auto& [tag, known, present, isCorrected] :
         {Case{tag::PatientOrientation, "L\\F", "R\\F", true},
          {tag::PatientOrientation, "L\\F", "L", false}, // not all archives tell both
          {tag::StudyTime, "1600", "160000.000", false},
          {tag::StudyTime, "1600", "0912", true},
          {tag::AccessionNumber, "", "A1", true},
          {tag::SeriesDescription, "Hip left", "", false}}) // many archives do not tell it
        EXPECT_EQ(IsCorrected(tag, known, present), isCorrected) << known << ", " << present;
}
