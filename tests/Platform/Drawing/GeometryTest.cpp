#include "Platform/Drawing/Geometry.h"

#include <gtest/gtest.h>

TEST(Geometry, RectangleEndsBeforeItsRightAndBottomEdge) {
    const RECT rect{10, 20, 30, 40};
    EXPECT_TRUE(rect.Contains({10, 20}));
    EXPECT_FALSE(rect.Contains({30, 20}));
    EXPECT_FALSE(rect.Contains({10, 40}));
    EXPECT_FALSE(rect.IsEmpty());
    EXPECT_TRUE((RECT{10, 20, 10, 40}).IsEmpty());
}
