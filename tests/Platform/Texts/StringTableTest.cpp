#include "Platform/Texts/StringTable.h"

#include "Platform/Commands/ShownCommands.h"

#include <gtest/gtest.h>

namespace {

const std::string readBeforeMain = platform::LoadString(14055);

TEST(StringTable, ServesStaticConstructors) {
    EXPECT_EQ(readBeforeMain, " View");
}

TEST(StringTable, KeepsLineEndsQuotesAndBlanks) {
    EXPECT_EQ(platform::LoadString(4067), "Invalid template list file:\r\n%s");
    EXPECT_EQ(platform::LoadString(5162),
              "\"No application is associated with the %s. \nIt is recommended to install %s.\"");
    EXPECT_EQ(platform::LoadString(39030),
              "Show or hide the query patient ID toolbar\nToggle Query Patient ID Toolbar");
}

TEST(StringTable, PutsValuesInPlaceOfMarks) {
    EXPECT_EQ(platform::FormatString(4027, {"C:\\%s.ini"}), "Unable to open template list file:\r\nC:\\%s.ini");
    EXPECT_EQ(platform::FormatString(4052, {"CT", "2"}),
              "Unable to remove the DICOM Overlay Configuration 'CT', because 2 reference(s) to it exist.");
    EXPECT_EQ(platform::FormatString(5137, {"3"}), "Failed to copy any of the 3 images to the specified archive.");
}

TEST(StringTable, GivesNoOtherTextTheNumberOfACommand) {
    for (const auto& shown : platform::GetShownCommands())
        EXPECT_EQ(platform::LoadString(shown.command), shown.explanation);
}

TEST(StringTable, TellsMissingNumbers) {
    EXPECT_EQ(platform::FindString(16012), std::nullopt);
    EXPECT_EQ(platform::FindString(0), std::nullopt);
    EXPECT_EQ(platform::FindString(70000), std::nullopt);
}

} // namespace
