#include "StudyDataModel/Looks/DMWindowLevel.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(DMWindowLevel, ValidWindowsLieWithinWhatImagesMeasure) {
    struct Case {
        double centre, width;
        bool isValid;
    };
    const Case cases[] = {
        {0, -1, true},     {0, -2, false},         {0, 0, false},     {0.001, 0.002, true},
        {5e5, 1e6, true},  {-5e5, 1e6, true},      {1e9, 1, false},   {-1e9, 1, false},
        {1, 1e300, false}, {-1e300, 1e300, false}, {NAN, 400, false}, {40, NAN, false},
    };
    for (const auto& [centre, width, isValid] : cases)
        EXPECT_EQ(DMWindowLevel(centre, width).IsValid(), isValid) << centre << " " << width;
}

TEST(DMWindowLevel, DescriptionTellsTheInterval) {
    EXPECT_EQ(DMWindowLevel(40, 400).GetDescription(),
              "- Center: 40.000000 \n- Width: 400.000000 \n\n- Max: 240.000000 \n- Min: -160.000000");
}
