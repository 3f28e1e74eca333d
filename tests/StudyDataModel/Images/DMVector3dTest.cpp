#include "StudyDataModel/Images/DMVector3d.h"

#include <gtest/gtest.h>

TEST(DMVector3d, IsReadFromDecimals) {
    struct Case {
        const char* text;
        int first;
        DMVector3d expected;
    };
    const Case cases[] = {
        {"1.5\\-2\\3", 0, {1.5, -2, 3}}, {"4", 0, {4, 4, 4}},
        {"1\\2", 0, {1, 2, 2}},          {"", 0, {0, 0, 0}},
        {"1\\x\\ 3 ", 0, {1, 0, 3}},     {"1\\2\\3\\4\\5\\6", 3, {4, 5, 6}},
    };
    for (const auto& [text, first, expected] : cases)
        EXPECT_EQ(DMVector3d(text, first), expected) << text;
}

TEST(DMVector3d, TheCrossProductStandsOnBoth) {
    EXPECT_EQ((DMVector3d{0, 1, 0}).Cross({0, 0, -1}), (DMVector3d{-1, 0, 0}));
}
