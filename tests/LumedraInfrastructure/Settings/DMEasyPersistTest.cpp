#include "LumedraInfrastructure/Settings/DMEasyPersist.h"

#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "Support/Sandbox.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/StoredForm.h"

#include <filesystem>
#include <gmock/gmock.h>

namespace {

class DMEasyPersistTest : public testing::Test {
protected:
    DMEasyPersistTest() { test::ClearSettings(); }
};

} // namespace

TEST_F(DMEasyPersistTest, ReadsWhatWasWrittenAndElseKeepsTheDefault) {
    std::string text = "default";
    DWORD number = 3;
    EXPECT_FALSE(DMEasyPersist::ReadString("Key", "Text", text, true));
    EXPECT_FALSE(DMEasyPersist::ReadDWORD("Key", "Number", number, true));
    EXPECT_EQ(text, "default");
    EXPECT_EQ(number, 3);

    EXPECT_TRUE(DMEasyPersist::WriteString("Key", "Text", "Müller", true));
    EXPECT_TRUE(DMEasyPersist::WriteDWORD("Key", "Number", 4, true));
    EXPECT_TRUE(DMEasyPersist::ReadString("Key", "Text", text, true));
    EXPECT_TRUE(DMEasyPersist::ReadDWORD("Key", "Number", number, true));
    EXPECT_EQ(text, "Müller");
    EXPECT_EQ(number, 4);
    EXPECT_FALSE(DMEasyPersist::ReadDWORD("Key", "Number", number, false));
}

TEST_F(DMEasyPersistTest, DeletesAValueOrAnEmptyKeyAndTellsTheOutcome) {
    DMEasyPersist::WriteDWORD("Key", "Number", 4, true);
    DMEasyPersist::WriteDWORD("Key\\Below\\Lowest", "Number", 4, true);

    EXPECT_TRUE(DMEasyPersist::DeleteValue("Key", "Number"));
    EXPECT_FALSE(DMEasyPersist::DeleteValue("Key", "Number"));
    EXPECT_FALSE(DMEasyPersist::DeleteKey("Key", "Below"));
    EXPECT_TRUE(DMEasyPersist::DeleteKey("Key\\Below", "Lowest"));
    EXPECT_TRUE(DMEasyPersist::DeleteKey("Key", "Below"));
    EXPECT_FALSE(DMEasyPersist::DeleteKey("Key", "Below"));
}

TEST_F(DMEasyPersistTest, MachineTextsLieBelowTheGivenPath) {
    WriteMachineString("Executable", "SCP", "SOFTWARE\\Another Product\\", "C:\\viewer.exe");
    std::string text;
    ReadMachineString("Executable", "scp", "Software\\Another Product\\", text);
    EXPECT_EQ(text, "C:\\viewer.exe");
    ReadMachineString("AETitle", "scp", "Software\\Another Product\\", text);
    EXPECT_EQ(text, "C:\\viewer.exe");
}

TEST_F(DMEasyPersistTest, UserIsToldWhenMachineSettingsMayNotBeWritten) {
    WriteMachineString("Name", "SCP", DMRegistry::defaultBasePath, "first");
    const auto folder = test::SandboxFolder() / "system";
    const auto setWritable = [&folder](bool isWritable) {
        using std::filesystem::perms;
        const auto option = isWritable ? std::filesystem::perm_options::add : std::filesystem::perm_options::remove;
        std::filesystem::permissions(folder, perms::owner_write, option);
        std::filesystem::permissions(folder / "machine-settings.db", perms::owner_write, option);
    };
    test::ScriptedMessageBoxes boxes{platform::IDOK};

    setWritable(false);
    WriteMachineString("Name", "SCP", DMRegistry::defaultBasePath, "second");
    setWritable(true);

    EXPECT_THAT(boxes.Texts(),
                testing::ElementsAre("Unable to persist settings, access to the registry has been denied."));
    std::string text;
    ReadMachineString("Name", "SCP", DMRegistry::defaultBasePath, text);
    EXPECT_EQ(text, "first");
}

TEST(DateFormatMask, FollowsTheShortDateOfTheUser) {
    struct Case {
        const char* format;
        const char* mask;
    };
    for (const auto& [format, mask] : {
             Case{"dd.MM.yyyy", "DD.MM.CCYY"},
             Case{"M/d/yyyy", "MM/DD/CCYY"},
             Case{"yyyy-MM-dd", "CCYY-MM-DD"},
             Case{"d. M. yy", "DD.MM.CCYY"},
             Case{"yyyyMMdd", "DD-MM-CCYY"},
             Case{"d MMM yyyy", "DD-MM-CCYY"},
             Case{"yyyy年M月d日", "DD-MM-CCYY"},
             Case{"", "DD-MM-CCYY"},
         })
        EXPECT_EQ(DateFormatMaskFor(format), mask) << format;

    const std::string mask = DMEasyPersist::GetDateFormatMask();
    EXPECT_EQ(mask.size(), 10);
    EXPECT_EQ(std::ranges::count(mask, DMEasyPersist::GetDateSeparator()), 2);
}
