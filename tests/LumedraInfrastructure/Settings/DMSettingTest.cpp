#include "LumedraInfrastructure/Settings/DMSetting.h"

#include "LumedraInfrastructure/SettingTypes/DMStringSetting.h"

#include <gtest/gtest.h>

TEST(DMSetting, ChildrenHaveDifferentNamesInAnyCase) {
    DMSetting parent("parent"), other("other");
    EXPECT_EQ(parent.AddChild(std::make_unique<DMStringSetting>("Name", "text")), 0);
    EXPECT_EQ(parent.AddChild(std::make_unique<DMSetting>("Else")), 1);
    EXPECT_EQ(other.AddChild(std::make_unique<DMSetting>("NAME")), 0);
    try {
        parent.AddChild(std::make_unique<DMSetting>("NAME"));
        ADD_FAILURE() << "duplicate accepted";
    } catch (const DMException& exception) {
        EXPECT_EQ(exception.GetDescription(), "Setting has duplicate name: 'NAME'.\n");
        EXPECT_EQ(exception.GetErrorCode(), DMBasicErrorCode::OBJECT_INVALID);
    }
    EXPECT_EQ(parent.GetChildCount(), 2);
}

TEST(DMSetting, FindsChildrenByIndexNameAndClass) {
    DMSetting parent;
    parent.AddChild(std::make_unique<DMStringSetting>("Name", "text"));

    EXPECT_EQ(parent.GetChild(-1), nullptr);
    EXPECT_EQ(parent.GetChild(1), nullptr);
    EXPECT_EQ(parent.FindChild("name", false), nullptr);
    EXPECT_EQ(parent.FindChild("name", true), parent.GetChild(0));
    EXPECT_EQ(parent.FindChild<DMStringSetting>("name")->GetValue(), "text");
    EXPECT_EQ(parent.FindChild<DMValueSetting<bool>>("name"), nullptr);

    const DMSetting copy(parent);
    EXPECT_EQ(copy.GetChildCount(), 0);
}
