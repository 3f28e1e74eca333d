#include "StudyDataModel/DMWindowLevel.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(DMWindowLevel, ValidWindowsLieWithinTheGreyValues) {
    struct Case {
        double centre, width;
        bool isValid;
    };
    const Case cases[] = {
        {0, -1, true},        {0, 0.5, false},       {0, -2, false},         {65000, 1000, true}, {65100, 1000, false},
        {-65000, 1001, true}, {-65100, 1001, false}, {-1e300, 1e300, false}, {NAN, 400, false},   {40, NAN, false},
    };
    for (const auto& [centre, width, isValid] : cases)
        EXPECT_EQ(DMWindowLevel(centre, width).IsValid(), isValid) << centre << " " << width;
}

TEST(DMWindowLevel, DescriptionTellsTheInterval) {
    EXPECT_EQ(DMWindowLevel(40, 400).GetDescription(),
              "- Center: 40.000000 \n- Width: 400.000000 \n\n- Max: 240.000000 \n- Min: -160.000000");
    EXPECT_EQ(DMWindowLevel(40, 400).GetTypeName(), "Window Level");
}
