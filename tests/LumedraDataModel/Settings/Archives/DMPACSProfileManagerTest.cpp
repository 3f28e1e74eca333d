#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"

#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolder.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "Support/Failures.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

DMPACSProfile MakeProfile(const std::string& name) {
    return {name, nullptr, nullptr, nullptr, DMSelectionFilter(), false, false, false};
}

} // namespace

TEST(DMPACSProfile, CopyHasAllButTheAdHocFilterAndTheNumber) {
    DMArchiveLocation location("PACS", "10.0.0.1", "PACS", 104, ArchiveLocationType::Archive, "", false, 0);
    DMSearchFilter filter("Today");
    DMPACSProfileFolder folder("");
    DMPACSProfile profile("", &location, &filter, &folder, DMSelectionFilter(SelectionType::Patient), true, true, true);
    EXPECT_EQ(profile.GetName(), "UnNamedPACSProfile");
    EXPECT_EQ(folder.GetName(), "UndefinedFolder");
    EXPECT_EQ(&profile.GetQueryFilter(), &filter);
    profile.GetAdHocSearchFilter().SetAttributes({DMDicomAttribute(0x00100020, "4711")});

    const DMPACSProfile copy = profile;
    EXPECT_EQ(copy.GetArchiveLocation(), &location);
    EXPECT_EQ(copy.GetSearchFilter(), &filter);
    EXPECT_EQ(copy.GetParentFolder(), &folder);
    EXPECT_EQ(copy.GetSelectionFilter().GetType(), SelectionType::Patient);
    EXPECT_TRUE(copy.IsAdHocQuery() && copy.ShowsWorkListViewer() && copy.ShowsQueryResultsOnly());
    EXPECT_NE(copy.GetUniqueId(), profile.GetUniqueId());

    profile.SetSearchFilter(nullptr);
    EXPECT_EQ(profile.GetQueryFilter().GetAttributes().size(), 1u) << "without a filter of its own, the ad-hoc one";
    DMPACSProfile other = profile;
    EXPECT_TRUE(other.GetQueryFilter().GetAttributes().empty());
}

TEST(DMPACSProfileFolder, ListsProfilesAsOftenAsTheyAreAdded) {
    DMPACSProfileFolder folder("Mine");
    auto first = MakeProfile("A"), second = MakeProfile("B");
    folder.AddProfile(first);
    folder.AddProfile(second);
    folder.AddProfile(first);
    EXPECT_EQ(first.GetParentFolder(), &folder);
    folder.RemoveProfile(&first);
    EXPECT_THAT(folder.GetProfiles(), ElementsAre(&second, &first));
    folder.RemoveProfile(nullptr);
    EXPECT_THAT(folder.GetProfiles(), ElementsAre(&second, &first));
}

TEST(DMPACSProfileManager, OwnsCopiesAndAlwaysHasASelection) {
    DMPACSProfileManager manager;
    auto* defaultProfile = manager.GetDefaultProfile();
    EXPECT_EQ(manager.GetSelectedProfile(), defaultProfile);
    EXPECT_EQ(defaultProfile->GetName(), "UnNamedPACSProfile");
    EXPECT_TRUE(defaultProfile->ShowsWorkListViewer());

    const auto profile = MakeProfile("A");
    EXPECT_EQ(manager.AddProfile(profile), 0);
    EXPECT_EQ(manager.AddProfile(profile), 1);
    EXPECT_FALSE(manager.Contains(&profile));
    auto* first = manager.GetProfileAt(0);
    auto* second = manager.GetProfileAt(1);
    EXPECT_EQ(manager.GetProfileByName("A"), first);
    EXPECT_FALSE(manager.ProfileExists("a"));

    manager.SelectProfile(second);
    EXPECT_TRUE(manager.RemoveProfile(second));
    EXPECT_EQ(manager.GetSelectedProfile(), first);
    first->SetReadOnly(true);
    EXPECT_FALSE(manager.RemoveProfile(first));
    first->SetReadOnly(false);
    EXPECT_TRUE(manager.RemoveProfile(first));
    EXPECT_EQ(manager.GetSelectedProfile(), defaultProfile);
}

TEST(DMPACSProfileManager, SetsHeldProfilesAndAddsOthers) {
    DMPACSProfileManager manager;
    manager.AddProfile(MakeProfile("A"));
    const auto values = MakeProfile("New");
    auto unknown = MakeProfile("Unknown");
    manager.SetProfile(*manager.GetProfileAt(0), values);
    manager.SetProfile(*manager.GetDefaultProfile(), values);
    manager.SetProfile(unknown, values);
    ASSERT_EQ(manager.GetProfiles().GetCount(), 2);
    EXPECT_TRUE(manager.GetProfileAt(0)->HasName("New"));
    EXPECT_TRUE(manager.GetProfileAt(1)->HasName("New"));
    EXPECT_TRUE(manager.GetDefaultProfile()->HasName("New"));
    EXPECT_TRUE(unknown.HasName("Unknown"));
}

TEST(DMPACSProfileManager, RefusesWhatItDoesNotHold) {
    DMPACSProfileManager manager;
    manager.AddProfile(MakeProfile("A"));
    auto other = MakeProfile("A");
    EXPECT_EQ(test::FailureOf([&] { manager.AddProfile(*manager.GetProfileAt(0)); }), "PACS profile already exists.\n");
    EXPECT_EQ(test::FailureOf([&] { manager.RemoveProfile(&other); }), "PACS profile does not exist.\n");
    EXPECT_EQ(test::FailureOf([&] { manager.SelectProfile(nullptr); }), "PACS profile does not exist.\n");
    EXPECT_EQ(test::FailureOf([&] { manager.GetProfileByName("B"); }), "Couldn't find PACS profile.\n");
    EXPECT_EQ(test::FailureOf([&] { manager.GetProfileAt(1); }), "Index does not refer to an existing PACS profile.\n");
    EXPECT_EQ(test::FailureOf([&] { manager.RemoveProfile(manager.GetDefaultProfile()); }),
              "Object is not part of the vector manager.\n");
    EXPECT_EQ(manager.GetProfiles().GetCount(), 1);
}
