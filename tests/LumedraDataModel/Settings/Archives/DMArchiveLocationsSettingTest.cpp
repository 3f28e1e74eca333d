#include "LumedraDataModel/Settings/Archives/DMArchiveLocationsSetting.h"

#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfilesSetting.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "Platform/System/Process.h"
#include "Support/OrdinaryUser.h"
#include "Support/StoredForm.h"

#include <filesystem>
#include <gmock/gmock.h>

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Pair;
using testing::UnorderedElementsAre;

using Locations = DMArchiveLocationsSetting::List;

class DMArchiveLocationsSettingTest : public testing::Test {
protected:
    DMArchiveLocationsSettingTest() { test::ClearSettings(); }

    DMArchiveLocation& Add(const std::string& name, bool isReadOnly) {
        const int index = locations.Add(std::make_unique<DMArchiveLocation>(
            name, "10.0.0.7", "PACS", 11112, ArchiveLocationType::Archive, "C:\\SPOOL\\", true, 2));
        locations[index]->SetReadOnly(isReadOnly);
        return *locations[index];
    }
    bool Save() { return DMArchiveLocationsSetting(locations, lastSeen).Save(); }

    static std::vector<std::string> LoadNames() {
        Locations loaded;
        DMArchiveLocationsSetting::Entries lastSeen;
        DMArchiveLocationsSetting(loaded, lastSeen).Load();
        std::vector<std::string> names;
        for (const auto& location : loaded)
            names.push_back(location->GetName());
        return names;
    }

    Locations locations;
    DMArchiveLocationsSetting::Entries lastSeen;
};

} // namespace

TEST_F(DMArchiveLocationsSettingTest, ReadOnlyOnesAreStoredForTheMachine) {
    EXPECT_FALSE(DMArchiveLocationsSetting(locations, lastSeen).Load());
    Add("A", true);
    Add("B", false);
    Add("C", true);
    EXPECT_TRUE(Save());
    const auto machine = test::StoredForm("ArchiveLocations", platform::RegistryRoot::LocalMachine);
    EXPECT_THAT(machine, IsSupersetOf({Pair("|Number of Archive Locations", "dword:2"),
                                       Pair("0|Location Name", "text:A"), Pair("1|Location Name", "text:C")}));
    EXPECT_THAT(test::StoredForm("ArchiveLocations"),
                ElementsAre(Pair("0|Application Entity Title", "text:PACS"), Pair("0|Archive Type", "dword:1"),
                            Pair("0|DICOMDIR Directory", "text:"), Pair("0|IP address", "text:10.0.0.7"),
                            Pair("0|Image Quality Transfer", "dword:2"), Pair("0|Location Name", "text:B"),
                            Pair("0|Master", "dword:1"), Pair("0|Port Number", "dword:11112"),
                            Pair("0|Spool Directory", "text:C:\\SPOOL\\"), Pair("0|Use working directory", "dword:0"),
                            Pair("0|readOnly", "dword:0"), Pair("|Number of Archive Locations", "dword:1")));
    EXPECT_THAT(LoadNames(), ElementsAre("A", "C", "B"));
}

TEST_F(DMArchiveLocationsSettingTest, BothTypesComeBack) {
    auto& archive = Add("Archive", false);
    archive.SetHostAddress("pacs.hospital");
    locations.Add(std::make_unique<DMArchiveLocation>("Disc", "/media/disc", false));
    locations.Add(std::make_unique<DMArchiveLocation>("Here", "", true));
    EXPECT_TRUE(Save());

    Locations loaded;
    EXPECT_TRUE(DMArchiveLocationsSetting(loaded, lastSeen).Load());
    ASSERT_EQ(loaded.GetCount(), 3);
    for (int index = 0; index < 3; ++index) {
        SCOPED_TRACE(locations[index]->GetName());
        EXPECT_EQ(loaded[index]->GetName(), locations[index]->GetName());
        EXPECT_EQ(loaded[index]->GetLocationType(), locations[index]->GetLocationType());
        EXPECT_EQ(loaded[index]->GetConnectionString(), locations[index]->GetConnectionString());
        EXPECT_EQ(loaded[index]->GetUseWorkingDirectory(), locations[index]->GetUseWorkingDirectory());
    }
    EXPECT_EQ(loaded[0]->GetAETitle(), "PACS");
    EXPECT_EQ(loaded[0]->GetSpoolDirectory(), "C:\\SPOOL\\");
    EXPECT_EQ(loaded[0]->GetImageQuality(), 2);
    EXPECT_TRUE(loaded[0]->IsMaster());
}

TEST_F(DMArchiveLocationsSettingTest, MachineHidesTheUsersOfTheSameName) {
    Add("PACS", true);
    Add("PACS", false);
    Add("Mine", false);
    Add("Mine", false).SetPort(105);
    Save();
    EXPECT_THAT(LoadNames(), ElementsAre("PACS", "Mine", "Mine"));

    // The user's comes back when the machine has none of this name any more.
    locations.RemoveAll();
    DMArchiveLocationsSetting(locations, lastSeen).Load();
    locations.Remove(locations[0]);
    EXPECT_TRUE(Save());
    EXPECT_THAT(LoadNames(), UnorderedElementsAre("PACS", "Mine", "Mine"));
}

TEST_F(DMArchiveLocationsSettingTest, OrdinaryUsersChangeOnlyTheirOwn) {
    Add("A", true);
    Save();
    const test::OrdinaryUser user;
    locations[0]->SetName("changed");
    Add("B", false);
    EXPECT_TRUE(Save());
    EXPECT_THAT(LoadNames(), ElementsAre("A", "B"));
}

TEST_F(DMArchiveLocationsSettingTest, WhatAnotherAdministratorHasChangedStays) {
    for (const char* name : {"Removed here", "Removed there", "Changed here", "Changed there"})
        Add(name, true);
    Save();
    Locations others;
    DMArchiveLocationsSetting::Entries othersLastSeen;
    DMArchiveLocationsSetting other(others, othersLastSeen);
    other.Load();
    others.Remove(others[1]);
    others[2]->SetPort(2);
    others.Add(std::make_unique<DMArchiveLocation>("New there", "/media/disc", false));
    others[3]->SetReadOnly(true);
    EXPECT_TRUE(other.Save());

    locations.Remove(locations[0]);
    locations[1]->SetPort(1);
    Add("New here", true);
    for (int times = 0; times < 2; ++times) { // as when it was edited, and at the end of the program
        EXPECT_TRUE(Save());
        EXPECT_THAT(LoadNames(), ElementsAre("Changed here", "Changed there", "New there", "New here"));
    }
    const auto machine = test::StoredForm("ArchiveLocations", platform::RegistryRoot::LocalMachine);
    EXPECT_THAT(machine, IsSupersetOf({Pair("0|Port Number", "dword:1"), Pair("1|Port Number", "dword:2")}));
}

TEST_F(DMArchiveLocationsSettingTest, WhatWasAUsersOwnIsForAllOnceItIsImportedForTheMachine) {
    Add("Hospital", true);
    Save();
    DMEasyPersist::WriteDWORD("ArchiveLocations\\0", "readOnly", 0, false);
    DMPACSProfileManager profiles;
    DMArchiveLocationList list(profiles);
    {
        const test::OrdinaryUser user;
        list.LoadArchiveLocations();
        list.SaveArchiveLocations();
        EXPECT_THAT(test::StoredForm("ArchiveLocations"), IsEmpty()) << "the user has none";
    }
    DMEasyPersist::WriteDWORD("ArchiveLocations\\0", "Port Number", 105, false);
    list.LoadAnew();
    EXPECT_EQ(list[0]->GetPort(), 105);
}

// What waits for the former archive finds it there.
TEST_F(DMArchiveLocationsSettingTest, AnArchiveThatGivesItsNameToAnotherIsKnownByItsNewNameToProgramsThatRun) {
    Add("Hospital", true);
    Save();
    DMPACSProfileManager profiles;
    DMArchiveLocationList list(profiles);
    list.LoadArchiveLocations();
    locations[0]->SetName("Old hospital");
    Add("Hospital", true).SetPort(105);
    Save();
    list.LoadAnew();
    ASSERT_THAT(list.GetNames(), UnorderedElementsAre("Hospital", "Old hospital"));
    EXPECT_EQ(list.FindArchiveLocation("Hospital")->GetPort(), 105);
    EXPECT_EQ(list.FindArchiveLocation("Old hospital")->GetPort(), 11112);
}

TEST_F(DMArchiveLocationsSettingTest, DamageCostsTheValueOrTheLocation) {
    for (const char* name : {"A", "B", "C"})
        Add(name, false);
    Save();
    DMEasyPersist::WriteString("ArchiveLocations\\0", "Port Number", "104", true);
    DMEasyPersist::WriteDWORD("ArchiveLocations\\1", "Archive Type", 3, true);
    EXPECT_THAT(LoadNames(), ElementsAre("A", "C"));
    DMRegistry("ArchiveLocations\\0", {}, true).DeleteKey();
    EXPECT_THAT(LoadNames(), ElementsAre("C"));

    locations.RemoveAll();
    EXPECT_TRUE(Save());
    EXPECT_THAT(test::StoredForm("ArchiveLocations"), IsEmpty());
    EXPECT_FALSE(DMArchiveLocationsSetting(locations, lastSeen).Load());
}

TEST_F(DMArchiveLocationsSettingTest, PracticeArchiveAndDiscAreFound) {
    const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    for (const std::string archivePort : {"11113", "11112"}) // at the next start it may be another one
        ASSERT_EQ(
            platform::RunProcess(programs / "practice-settings", {"ARCHIVE", archivePort, "3001", "/practice/disc"}),
            0);
    EXPECT_TRUE(DMArchiveLocationsSetting(locations, lastSeen).Load());
    ASSERT_EQ(locations.GetCount(), 2);
    EXPECT_EQ(locations[0]->GetName(), "Local");
    EXPECT_EQ(locations[0]->GetConnectionString(), "127.0.0.1:11112");
    EXPECT_EQ(locations[0]->GetAETitle(), "ARCHIVE");
    EXPECT_TRUE(locations[0]->IsMaster());
    EXPECT_EQ(locations[1]->GetName(), "Practice disc");
    EXPECT_EQ(locations[1]->GetDicomDirDirectory(), "/practice/disc");

    DMPACSProfileManager profiles;
    DMVectorManager<DMSearchFilter> filters;
    DMVectorManager<DMPACSProfileFolder> folders;
    EXPECT_TRUE(DMPACSProfilesSetting(profiles, folders, locations, filters).Load());
    EXPECT_EQ(profiles.GetProfiles().GetCount(), 4);
    EXPECT_EQ(profiles.GetProfileByName("Practice disc")->GetArchiveLocation(), locations[1]);
}
