#include "LumedraDataModel/Settings/Archives/DMPACSProfilesSetting.h"

#include "LumedraDataModel/Settings/Archives/DMPACSProfileFoldersSetting.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "StudyDataModel/Searches/DMArchiveLocation.h"
#include "Support/StoredForm.h"

#include <gmock/gmock.h>

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Pair;
using testing::UnorderedElementsAre;

// Two folders, one archive and one filter; the profiles are made by each test.
class DMPACSProfilesSettingTest : public testing::Test {
protected:
    DMPACSProfilesSettingTest() {
        test::ClearSettings();
        AddFolder("Pre Defined Profiles");
        AddFolder("User Defined Profiles");
        locations.Add(std::make_unique<DMArchiveLocation>("PACS", "10.0.0.7", "PACS", 104, ArchiveLocationType::Archive,
                                                          "", true, 0));
        filters.Add(std::make_unique<DMSearchFilter>("Today"));
    }

    void AddFolder(const std::string& name) { folders.Add(std::make_unique<DMPACSProfileFolder>(name)); }

    DMPACSProfile& AddProfile(const std::string& name, DMPACSProfileFolder* folder, bool isComplete) {
        const int index =
            manager.AddProfile({name, isComplete ? locations[0] : nullptr, isComplete ? filters[0] : nullptr, folder,
                                DMSelectionFilter(SelectionType::Patient), false, isComplete, true});
        return *manager.GetProfileAt(index);
    }

    bool Save() { return DMPACSProfilesSetting(manager, folders, locations, filters).Save(); }
    bool Load(DMPACSProfileManager& loaded) {
        DMPACSProfilesSetting setting(loaded, folders, locations, filters);
        const bool hasProfiles = setting.Load();
        setting.LoadSelection();
        return hasProfiles;
    }

    DMVectorManager<DMPACSProfileFolder> folders;
    DMVectorManager<DMArchiveLocation> locations;
    DMVectorManager<DMSearchFilter> filters;
    DMPACSProfileManager manager;
};

} // namespace

TEST_F(DMPACSProfilesSettingTest, ProfilesFindTheirArchiveFilterAndFolderAgain) {
    EXPECT_FALSE(Load(manager));
    AddProfile("Today", folders[1], true).SetReadOnly(true);
    AddProfile("today", folders[0], false).SetAdHocQuery(true); // another one for all but the eye
    manager.SelectProfile(manager.GetProfileAt(1));
    filters.Add(std::make_unique<DMSearchFilter>()); // which the user has not named: it is no profile's
    EXPECT_TRUE(Save());

    const auto form = test::StoredForm("PACSProfiles");
    EXPECT_EQ(form.size(), 18u);
    EXPECT_THAT(form, Contains(Pair("|numberOfSubKeys", "dword:2")));
    EXPECT_THAT(form, Contains(Pair("|SelectedPACSProfileName", "text:today")));
    EXPECT_THAT(form, Contains(Pair("0|Search Filter Name", "text:Today")));
    EXPECT_THAT(form, Contains(Pair("1|Search Filter Name", "text:")));

    DMPACSProfileManager loaded;
    EXPECT_TRUE(Load(loaded));
    ASSERT_EQ(loaded.GetProfiles().GetCount(), 2);
    const auto& first = *loaded.GetProfileAt(0);
    const auto& second = *loaded.GetProfileAt(1);
    EXPECT_EQ(first.GetName(), "Today");
    EXPECT_EQ(first.GetArchiveLocation(), locations[0]);
    EXPECT_EQ(first.GetSearchFilter(), filters[0]);
    EXPECT_EQ(first.GetParentFolder(), folders[1]);
    EXPECT_TRUE(first.IsReadOnly() && first.ShowsWorkListViewer() && first.ShowsQueryResultsOnly());
    EXPECT_FALSE(first.IsAdHocQuery());
    EXPECT_EQ(first.GetSelectionFilter().GetType(), SelectionType::MostRecentStudy);
    EXPECT_THAT(folders[1]->GetProfiles(), ElementsAre(&first));
    EXPECT_EQ(second.GetArchiveLocation(), nullptr);
    EXPECT_EQ(second.GetSearchFilter(), nullptr);
    EXPECT_TRUE(second.IsAdHocQuery());
    EXPECT_FALSE(second.IsReadOnly() || second.ShowsWorkListViewer());
    EXPECT_EQ(loaded.GetSelectedProfile(), &second);
}

TEST_F(DMPACSProfilesSettingTest, FirstProfileIsSelectedWhenTheStoredOneIsGone) {
    AddProfile("A", nullptr, true);
    AddProfile("B", nullptr, true);
    Save(); // with the default profile selected
    EXPECT_EQ(test::StoredForm("PACSProfiles").count("|SelectedPACSProfileName"), 0u);
    DMPACSProfileManager loaded;
    Load(loaded);
    EXPECT_EQ(loaded.GetSelectedProfile(), loaded.GetProfileAt(0));
    EXPECT_THAT(folders[0]->GetProfiles(), ElementsAre(loaded.GetProfileAt(0), loaded.GetProfileAt(1)))
        << "profiles without a folder get into the first one";

    DMEasyPersist::WriteString("PACSProfiles", "SelectedPACSProfileName", "gone", true);
    DMPACSProfileManager again;
    Load(again);
    EXPECT_EQ(again.GetSelectedProfile(), again.GetProfileAt(0));
}

TEST_F(DMPACSProfilesSettingTest, OlderFlagSaysTheContrary) {
    struct {
        const char* description;
        bool retrievesHistory;
        bool hasYoungerFlag;
        bool expected;
    } const cases[] = {
        {"history", true, false, false},
        {"no history", false, false, true},
        {"the younger flag counts", true, true, true},
    };
    for (const auto& [description, retrievesHistory, hasYoungerFlag, expected] : cases) {
        DMRegistry("PACSProfiles", {}, true).DeleteKey();
        DMEasyPersist::WriteDWORD("PACSProfiles", "numberOfSubKeys", 1, true);
        DMEasyPersist::WriteDWORD("PACSProfiles\\0", "RetrieveHistoricalData", retrievesHistory, true);
        if (hasYoungerFlag)
            DMEasyPersist::WriteDWORD("PACSProfiles\\0", "ShowQueryResultsOnly", 1, true);
        DMPACSProfileManager loaded;
        ASSERT_TRUE(Load(loaded));
        EXPECT_EQ(loaded.GetProfileAt(0)->ShowsQueryResultsOnly(), expected) << description;
        EXPECT_EQ(loaded.GetProfileAt(0)->GetName(), "UnNamedPACSProfile");
    }
}

TEST_F(DMPACSProfilesSettingTest, FoldersMayHaveAnyName) {
    AddFolder("Hand\\Foot");
    folders[1]->SetReadOnly(true);
    folders[1]->AddProfile(AddProfile("A", nullptr, true));
    folders[1]->AddProfile(AddProfile("B", nullptr, true));
    EXPECT_TRUE(DMPACSProfileFoldersSetting(folders).Save());
    EXPECT_THAT(test::StoredForm("PACSProfileFolders"),
                UnorderedElementsAre(
                    Pair("Hand/Foot|Name", "text:Hand\\Foot"), Pair("Hand/Foot|NumberOfPACSProfiles", "dword:0"),
                    Pair("Hand/Foot|readOnly", "dword:0"), Pair("Pre Defined Profiles|NumberOfPACSProfiles", "dword:0"),
                    Pair("Pre Defined Profiles|readOnly", "dword:0"),
                    Pair("User Defined Profiles|NumberOfPACSProfiles", "dword:2"),
                    Pair("User Defined Profiles|PACSProfile1", "text:A"),
                    Pair("User Defined Profiles|PACSProfile2", "text:B"),
                    Pair("User Defined Profiles|readOnly", "dword:1")));

    DMVectorManager<DMPACSProfileFolder> loaded;
    EXPECT_TRUE(DMPACSProfileFoldersSetting(loaded).Load());
    ASSERT_EQ(loaded.GetCount(), 3);
    EXPECT_EQ(loaded[0]->GetName(), "Hand\\Foot");
    EXPECT_TRUE(loaded[2]->IsReadOnly());
    EXPECT_TRUE(loaded[2]->GetProfiles().empty());
}

TEST_F(DMPACSProfilesSettingTest, AnArchiveThatIsRenamedForAWhileIsFoundAgain) {
    AddProfile("Today", folders[0], true);
    Save();
    locations[0]->SetName("Archive");
    DMPACSProfileManager meanwhile;
    Load(meanwhile);
    EXPECT_EQ(meanwhile.GetProfileAt(0)->GetArchiveLocation(), nullptr);
    EXPECT_EQ(meanwhile.GetProfileAt(0)->GetMissingLocationName(), "PACS");
    EXPECT_TRUE(DMPACSProfilesSetting(meanwhile, folders, locations, filters).Save());

    locations[0]->SetName("PACS");
    DMPACSProfileManager loaded;
    Load(loaded);
    EXPECT_EQ(loaded.GetProfileAt(0)->GetArchiveLocation(), locations[0]);
}
