#include "LumedraGUI/Printing/DMPrintSelection.h"

#include <gtest/gtest.h>

TEST(DMPrintSelection, BoxHoldsAllItems) {
    DMPrintSelection selection;
    selection.Add({nullptr, nullptr, {1, 0.5, 2, 1}});
    EXPECT_DOUBLE_EQ(selection.GetLeft(), 1);
    EXPECT_DOUBLE_EQ(selection.GetHeight(), 0.5);
    selection.Add({nullptr, nullptr, {0, 0.75, 1, 1.5}});
    EXPECT_DOUBLE_EQ(selection.GetLeft(), 0);
    EXPECT_DOUBLE_EQ(selection.GetTop(), 0.5);
    EXPECT_DOUBLE_EQ(selection.GetWidth(), 2);
    EXPECT_DOUBLE_EQ(selection.GetHeight(), 1);
}
