#include "LumedraInfrastructure/Settings/DMRegistry.h"

#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "QorLogMgr/QorLogMgr.h"
#include "Support/StoredForm.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

class DMRegistryTest : public testing::Test {
protected:
    DMRegistryTest() { test::ClearSettings(); }
};

} // namespace

TEST_F(DMRegistryTest, OnlyWritingCreatesKeys) {
    DMRegistry registry("One\\Two", {}, true);
    EXPECT_FALSE(registry.OpenKey("One\\Two", false));
    EXPECT_EQ(registry.GetLastResult(), platform::ERROR_FILE_NOT_FOUND);
    EXPECT_FALSE(registry.KeyExists());

    EXPECT_TRUE(registry.OpenKey("One\\Two", true));
    EXPECT_TRUE(registry.OpenKey("one\\TWO", false));
    EXPECT_EQ(registry.GetLastResult(), platform::ERROR_SUCCESS);
    EXPECT_TRUE(registry.KeyExists());
    EXPECT_FALSE(registry.KeyExists("Three"));
    EXPECT_TRUE(DMRegistry("One", {}, true).KeyExists("Two"));
    EXPECT_FALSE(DMRegistry("One", {}, false).KeyExists("Two"));
}

TEST_F(DMRegistryTest, DeletesAKeyWithAllBelowItAndNoOther) {
    DMRegistry registry("One", {}, true);
    for (const char* path : {"One\\Two\\Three", "Other"})
        EXPECT_TRUE(registry.OpenKey(path, true));

    EXPECT_TRUE(registry.DeleteKey());
    EXPECT_FALSE(registry.KeyExists());
    EXPECT_TRUE(DMRegistry("Other", {}, true).KeyExists());

    EXPECT_FALSE(registry.DeleteKey());
    EXPECT_EQ(registry.GetLastResult(), platform::ERROR_FILE_NOT_FOUND);
    EXPECT_FALSE(DMRegistry({}, {}, true).DeleteKey());
    EXPECT_TRUE(registry.DeleteKey("Other"));
}

TEST_F(DMRegistryTest, BasePathLeadsToKeysOfOthers) {
    DMRegistry registry("Key", {}, false);
    registry.SetBasePath("SOFTWARE\\Another Product\\");
    EXPECT_TRUE(registry.OpenKey("Key", true));

    EXPECT_TRUE(
        platform::RegistryStore::Of(platform::RegistryRoot::LocalMachine).KeyExists("Software\\Another Product\\Key"));
}

TEST_F(DMRegistryTest, SetsUnreadableSettingsAsideWithAllTheirValues) {
    DMRegistry registry("List", {}, true);
    EXPECT_EQ(registry.SetAside(), "");
    for (const char* name : {"List.damaged-1", "List.damaged-2"}) {
        DMEasyPersist::WriteString("List", "Text", name, true);
        DMEasyPersist::WriteDWORD("List\\0\\Below", "Number", 7, true);
        const auto form = test::StoredForm("List");

        EXPECT_EQ(registry.SetAside(), name);
        EXPECT_FALSE(registry.KeyExists());
        EXPECT_EQ(test::StoredForm(name), form);
    }
}

// In a process of its own, because a store reads its file only once.
TEST(DMRegistryDeathTest, DamagedFileIsKeptAndLoggedAndTheProgramGoesOn) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto startWithDamagedFile = [] {
        const auto folder = std::filesystem::path(std::getenv("HOME")) / ".config" / "lumedra";
        std::filesystem::create_directories(folder);
        std::ofstream(folder / "user-settings.db") << std::string(5000, '?');

        testing::internal::CaptureStdout();
        DMRegistry registry("Key", {}, true);
        EXPECT_FALSE(registry.KeyExists());
        EXPECT_TRUE(registry.OpenKey("Key", true));
        EXPECT_TRUE(registry.KeyExists());
        log_terminate_application();
        const auto log = testing::internal::GetCapturedStdout();

        EXPECT_THAT(log, HasSubstr("<ERROR>"));
        EXPECT_THAT(log, HasSubstr("user-settings.db cannot be read"));
        EXPECT_TRUE(std::filesystem::exists(folder / "user-settings.db.damaged-1"));
        std::exit(testing::Test::HasFailure() ? 1 : 0);
    };
    EXPECT_EXIT(startWithDamagedFile(), testing::ExitedWithCode(0), "");
}
