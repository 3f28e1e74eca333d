#include "LumedraDataModel/Operations/DiskNote.h"

#include "Platform/System/NativePath.h"
#include "Support/ScriptedMessageBoxes.h"

#include <fstream>
#include <gmock/gmock.h>

namespace fs = std::filesystem;

TEST(DiskNote, StaysUntilItIsDone) {
    const DiskNote::Fields first{{"Patient", "Müller, Jörg"}, {"Value", std::string("N\r\nL 1 2\0\xff", 10)}};
    std::vector<DiskNote> written;
    written.emplace_back("Tried Changes", first);
    written.emplace_back("Tried Changes", DiskNote::Fields{{"Patient", "Doe, John"}});
    written.emplace_back("Deletions", first);

    auto left = DiskNote::FindLeft("Tried Changes");
    ASSERT_EQ(left.size(), 2U);
    EXPECT_EQ(left[0].GetFields(), first);
    EXPECT_EQ(left[0].GetTime().substr(0, 2), "20");
    left[0].Done();
    left = DiskNote::FindLeft("Tried Changes");
    ASSERT_EQ(left.size(), 1U);
    EXPECT_EQ(left[0].GetFields().at("Patient"), "Doe, John");
    for (DiskNote& note : written)
        note.Done();
    EXPECT_TRUE(DiskNote::FindLeft("Tried Changes").empty());
}

TEST(DiskNote, OnlyTheUserCanReadItAndHalfANoteIsNone) {
    DiskNote("Tried Changes", {{"Patient", "Doe, John"}, {"Value", std::string(10'000, 'x')}});
    std::vector<fs::path> files;
    for (const auto& entry : fs::recursive_directory_iterator(platform::NativePath("C:\\Unfinished")))
        if (entry.is_regular_file() && entry.path().parent_path().filename() == "Tried Changes")
            files.push_back(entry.path());
    ASSERT_EQ(files.size(), 1U);
    EXPECT_EQ(fs::status(files[0]).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    fs::resize_file(files[0], 5'000); // the power has failed
    EXPECT_TRUE(DiskNote::FindLeft("Tried Changes").empty());
    EXPECT_FALSE(fs::exists(files[0]));
}

TEST(DiskNote, StaysWhenItCannotBeReadAndTheUserIsTold) {
    const DiskNote note("Copied Changes", {{"Patient", "Doe, John"}});
    fs::path folder;
    for (const auto& entry : fs::recursive_directory_iterator(platform::NativePath("C:\\Unfinished")))
        if (entry.path().filename() == "Copied Changes")
            folder = entry.path();
    const fs::path unreadable = folder / "1767049200000-1-1000001";
    fs::create_symlink(folder / "missing", unreadable); // root could read any file
    const test::ScriptedMessageBoxes user{platform::IDOK};
    EXPECT_EQ(DiskNote::FindLeft("Copied Changes").size(), 1U);
    EXPECT_TRUE(fs::is_symlink(unreadable));
    EXPECT_THAT(user.Texts(), testing::ElementsAre(testing::HasSubstr(folder.string())));
    fs::remove(unreadable);
    note.Done();
}
