#include "LumedraDataModel/EmptySettings.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolderList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/Settings/Archives/DMSearchFilterList.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMPrinterList.h"
#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationList.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "Support/Failures.h"
#include "Support/OrdinaryUser.h"
#include "Support/ScriptedMessageBoxes.h"

#include <gmock/gmock.h>

// The lists that the user configures: PACS profiles with all that they refer to, printers and DICOM overlays.

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class ConfigurationListsTest : public testing::Test {
protected:
    DMPACSProfile& AddProfile(const std::string& name, DMArchiveLocation* location, DMSearchFilter* filter = nullptr) {
        const int index = manager.AddProfile(
            {name, location, filter, nullptr, DMSelectionFilter(SelectionType::MostRecentStudy), false, true, false});
        return *manager.GetProfileAt(index);
    }
    DMArchiveLocation& AddLocation(const std::string& name, bool isMaster = false) {
        return *locations[locations.Add(std::make_unique<DMArchiveLocation>(
            name, "10.0.0.7", "PACS", 104, ArchiveLocationType::Archive, "", isMaster, 0))];
    }

    EmptySettings settings;
    DMPACSProfileManager manager;
    DMSearchFilterList filters{manager};
    DMArchiveLocationList locations{manager};
    DMPACSProfileFolderList folders{manager, locations, filters};
};

std::vector<std::string> MastersOf(const DMArchiveLocationList& locations) {
    std::vector<std::string> names;
    for (const auto& location : locations)
        if (location->IsMaster())
            names.push_back(location->GetName());
    return names;
}

} // namespace

TEST_F(ConfigurationListsTest, SearchFiltersKeepTheirNamesAndOrderWhateverTheseAre) {
    const DMDicomAttribute modality(tag::Modality, "CT"), name(tag::PatientName, "DOE");
    for (const char* filterName : {"CT\\MR", "Chest", "chest"})
        filters.UpdateSearchFilter(DMSearchFilter(), [&] {
            DMSearchFilter values("new", {modality, name});
            values.SetName(filterName);
            return values;
        }());
    DMSearchFilterList loaded{manager};
    ASSERT_TRUE(loaded.LoadSearchFilters());
    EXPECT_THAT(loaded.GetNames(), ElementsAre("Chest", "chest", "CT\\MR"));
    EXPECT_EQ(loaded.GetNames(), filters.GetNames());
    EXPECT_THAT(loaded[0]->GetAttributes(), ElementsAre(modality, name));
}

TEST_F(ConfigurationListsTest, ADeletedSearchFilterLeavesTheProfiles) {
    filters.CreateDefaultSearchFilters();
    auto* filter = filters[filters.Add(std::make_unique<DMSearchFilter>("Mine"))];
    auto& profile = AddProfile("My query", nullptr, filter);
    manager.GetDefaultProfile()->SetSearchFilter(filter);
    {
        const test::ScriptedMessageBoxes boxes{platform::IDNO, platform::IDYES, platform::IDOK};
        EXPECT_FALSE(filters.MayDeleteSearchFilter("Mine"));
        EXPECT_THAT(boxes.Texts().at(0), HasSubstr("'Mine' you want to delete:\n\n\t'My query'\n\nDeletion"));
        EXPECT_TRUE(filters.MayDeleteSearchFilter("Mine"));
        filters.DeleteSearchFilter("Mine");
        EXPECT_FALSE(filters.MayDeleteSearchFilter("Today"));
        EXPECT_EQ(boxes.Texts().at(2), "Unable to delete the read only Search Filter 'Today'");
    }
    EXPECT_THAT(filters.GetNames(), ElementsAre("All Archive", "Today"));
    EXPECT_EQ(profile.GetSearchFilter(), nullptr);
    EXPECT_EQ(manager.GetDefaultProfile()->GetSearchFilter(), nullptr);
    EXPECT_EQ(filters.DescribeSearchFilters().at(1), " - StudyDate : TODAY\r\n");
}

TEST_F(ConfigurationListsTest, OlderArchiveLocationsAreTakenOver) {
    for (const char* name : {"A", "B"}) {
        const auto key = std::string("DataBaseLocations\\") + name;
        DMEasyPersist::WriteString(key, "IP address", "10.0.0.7", true);
        DMEasyPersist::WriteString(key, "Application Entity Title", "PACS", true);
        DMEasyPersist::WriteDWORD(key, "Master", 1, true);
    }
    ASSERT_TRUE(locations.LoadArchiveLocations());
    locations.EnsureSingleMasterArchiveLocation();
    EXPECT_THAT(locations.GetNames(), ElementsAre("A", "B"));
    EXPECT_EQ(locations[1]->GetConnectionString(), "10.0.0.7:104");
    EXPECT_THAT(MastersOf(locations), ElementsAre("A"));
    EXPECT_FALSE(DMRegistry("DataBaseLocations", {}, true).KeyExists());

    locations.SaveArchiveLocations();
    DMArchiveLocationList loaded{manager};
    ASSERT_TRUE(loaded.LoadArchiveLocations());
    EXPECT_THAT(loaded.GetNames(), ElementsAre("A", "B"));
}

TEST_F(ConfigurationListsTest, OneArchiveLocationIsTheMaster) {
    EXPECT_EQ(locations.GetMasterArchiveLocation(), nullptr);
    AddLocation("A");
    AddLocation("B", true);
    auto& last = AddLocation("C", true);
    EXPECT_EQ(locations.GetMasterArchiveLocation()->GetName(), "B");
    EXPECT_THAT(MastersOf(locations), ElementsAre("B"));
    locations.SetMasterArchiveLocation(&last);
    EXPECT_THAT(MastersOf(locations), ElementsAre("C"));
    EXPECT_EQ(manager.GetDefaultProfile()->GetArchiveLocation(), &last);

    const auto getWorkingLocation = [&] { locations.GetWorkingArchiveLocation(); };
    auto& profile = AddProfile("Selected", nullptr);
    manager.SelectProfile(&profile);
    EXPECT_EQ(test::FailureOf(getWorkingLocation), "Invalid archive location.\n");
    profile.SetArchiveLocation(locations[0]);
    EXPECT_EQ(locations.GetWorkingArchiveLocation(), locations[0]);
    EXPECT_FALSE(locations.IsSelectedArchiveLocal());
    locations[0]->SetHostAddress("127.0.0.1");
    EXPECT_TRUE(locations.IsSelectedArchiveLocal());
    DMArchiveLocation disc("Disc", "D:", false);
    profile.SetArchiveLocation(&disc);
    EXPECT_EQ(locations.GetWorkingArchiveLocation(), &last);
    locations.RemoveAll();
    EXPECT_EQ(test::FailureOf(getWorkingLocation), "The master location is invalid.\n");
}

TEST_F(ConfigurationListsTest, TheMasterIsTheUsersOrElseTheMachines) {
    // Each of them starts the program anew.
    const auto choose = [&](const char* name) {
        DMArchiveLocationList list(manager);
        list.LoadArchiveLocations();
        list.SetMasterArchiveLocation(list.FindArchiveLocation(name));
    };
    const auto getMaster = [&] {
        DMArchiveLocationList list(manager);
        list.LoadArchiveLocations();
        const std::string name = list.GetMasterArchiveLocation()->GetName();
        list.SaveArchiveLocations(); // as at the end
        return name;
    };
    AddLocation("First").SetReadOnly(true);
    AddLocation("Central", true).SetReadOnly(true);
    AddLocation("Other").SetReadOnly(true);
    AddLocation("Mine");
    locations.SaveArchiveLocations();
    DMEasyPersist::WriteDWORD("ArchiveLocations\\1", "Master", 1, false); // as earlier versions did
    {
        const test::OrdinaryUser user;
        DestroyPermission();
        EXPECT_EQ(getMaster(), "Central");
    }
    DestroyPermission();
    EXPECT_EQ(getMaster(), "Central");
    EXPECT_EQ(getMaster(), "Central") << "whatever an administrator has stored meanwhile";

    DMArchiveLocationList others(manager); // of another administrator
    others.LoadArchiveLocations();
    choose("Other");
    others.UpdateArchiveLocation(*others.FindArchiveLocation("First"), *others.FindArchiveLocation("First"));
    EXPECT_EQ(getMaster(), "Other");
    choose("Mine");
    EXPECT_EQ(getMaster(), "Mine");
    DMEasyPersist::WriteString("MasterArchiveLocation", "Location Name", "", true); // somebody else
    EXPECT_EQ(getMaster(), "Other");

    others.RemoveAll();
    others.LoadArchiveLocations();
    DMArchiveLocation renamed(*others.FindArchiveLocation("Other"));
    renamed.SetName("Renamed");
    others.UpdateArchiveLocation(*others.FindArchiveLocation("Other"), renamed);
    EXPECT_EQ(getMaster(), "Renamed");
}

TEST_F(ConfigurationListsTest, TheFirstArchiveLocationStaysTheMasterWhenItIsRenamed) {
    for (const char* const name : {"Local", "Gone", "Other"})
        AddLocation(name).SetReadOnly(true);
    locations.SaveArchiveLocations();
    DMArchiveLocationList others(manager); // of another administrator
    others.LoadArchiveLocations();
    others.DeleteArchiveLocation("Gone");
    others.SaveArchiveLocations();
    DMArchiveLocation renamed(*locations[0]);
    renamed.SetName("Central");
    locations.UpdateArchiveLocation(*locations[0], renamed);
    AddLocation("Last").SetReadOnly(true);
    locations.SaveArchiveLocations();

    DMArchiveLocationList loaded(manager);
    loaded.LoadArchiveLocations();
    EXPECT_THAT(loaded.GetNames(), ElementsAre("Central", "Other", "Last"));
    EXPECT_EQ(loaded.GetMasterArchiveLocation()->GetName(), "Central");
}

TEST_F(ConfigurationListsTest, OnlyUnusedArchiveLocationsAreDeleted) {
    auto& used = AddLocation("Used");
    auto& machine = AddLocation("Dr. No");
    auto& master = AddLocation("Master", true);
    machine.SetReadOnly(true);
    AddProfile("My query", &used);
    manager.GetDefaultProfile()->SetArchiveLocation(&master);
    {
        const test::OrdinaryUser user;
        const test::ScriptedMessageBoxes boxes{platform::IDOK, platform::IDOK};
        locations.DeleteArchiveLocation("Dr. No");
        locations.DeleteArchiveLocation("Used");
        EXPECT_THAT(boxes.Texts(),
                    ElementsAre("Unable to remove the read only Archive Location 'Dr No', only an administrator can "
                                "remove it.",
                                "Cannot delete archive location 'Used'.\nThere are dependencies with the following "
                                "PACS profiles: \n\n\t'My query'\n"));
    }
    DestroyPermission();
    locations.DeleteArchiveLocation("Master");
    locations.DeleteArchiveLocation("Dr. No");
    EXPECT_THAT(locations.GetNames(), ElementsAre("Used"));
    EXPECT_EQ(manager.GetDefaultProfile()->GetArchiveLocation(), &used) << "which is the master now";
}

TEST_F(ConfigurationListsTest, ADeletedFolderTakesItsProfilesAlong) {
    folders.CreateDefaultPACSProfileFolders();
    folders.CreateDefaultPACSProfiles(); // three, which are read-only
    auto& profile = AddProfile("My query", nullptr);
    DMPACSProfile values = profile;
    values.SetParentFolder(folders[1]);
    folders.UpdatePACSProfile(profile, values);
    EXPECT_THAT(folders[1]->GetProfiles(), ElementsAre(&profile));

    const test::ScriptedMessageBoxes boxes{platform::IDYES, platform::IDYES, platform::IDOK, platform::IDOK,
                                           platform::IDOK};
    EXPECT_TRUE(folders.MayDeletePACSProfileFolder("User Defined Profiles"));
    folders.DeletePACSProfileFolder("User Defined Profiles");
    EXPECT_THAT(folders.GetNames(), ElementsAre("Pre Defined Profiles"));
    EXPECT_FALSE(manager.ProfileExists("My query"));

    EXPECT_TRUE(folders.MayDeletePACSProfileFolder("Pre Defined Profiles"));
    folders.DeletePACSProfileFolder("Pre Defined Profiles");
    EXPECT_THAT(boxes.Texts().back(), "Unable to remove the read only PACS Profile 'Query Criteria'.");
    ASSERT_EQ(manager.GetProfiles().GetCount(), 3);
    for (const auto& kept : manager.GetProfiles())
        EXPECT_EQ(kept->GetParentFolder(), folders[0]) << "a folder that is there";
}

TEST_F(ConfigurationListsTest, AReadOnlyFolderStaysWithItsProfiles) {
    folders.CreateDefaultPACSProfileFolders();
    folders[0]->SetReadOnly(true);
    folders[0]->AddProfile(AddProfile("My query", nullptr));
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    EXPECT_FALSE(folders.MayDeletePACSProfileFolder("Pre Defined Profiles"));
    folders.DeletePACSProfileFolder("Pre Defined Profiles");
    EXPECT_THAT(boxes.Texts(),
                ElementsAre("Unable remove the 'Pre Defined Profiles' folder. This folder is read only."));
    EXPECT_TRUE(manager.ProfileExists("My query"));
    EXPECT_EQ(folders.DescribePACSProfileFolders().at(0), "PACS Profiles:\r\n - My query");
}

TEST_F(ConfigurationListsTest, ProfilesComeBackWithWhatTheyReferTo) {
    filters.CreateDefaultSearchFilters();
    AddLocation("Local");
    folders.CreateDefaultPACSProfileFolders();
    folders.CreateDefaultPACSProfiles();
    manager.SelectProfile(manager.GetProfileAt(1));
    filters.SaveSearchFilters();
    locations.SaveArchiveLocations();
    folders.SavePACSProfileFolders();
    folders.SavePACSProfiles();

    DMPACSProfileManager loaded;
    DMSearchFilterList loadedFilters{loaded};
    DMArchiveLocationList loadedLocations{loaded};
    DMPACSProfileFolderList loadedFolders{loaded, loadedLocations, loadedFilters};
    EXPECT_TRUE(loadedFilters.LoadSearchFilters() && loadedLocations.LoadArchiveLocations());
    EXPECT_TRUE(loadedFolders.LoadPACSProfileFolders() && loadedFolders.LoadPACSProfiles());
    loadedFolders.LoadSelectedPACSProfile();
    EXPECT_EQ(loaded.GetSelectedProfile()->GetName(), "Local All Archive");
    EXPECT_THAT(loadedFolders.GetNames(), ElementsAre("Pre Defined Profiles", "User Defined Profiles"));
    EXPECT_EQ(loadedFolders.DescribePACSProfiles().at(0),
              "Archive Location: \r\n   Local\r\n\r\nSearch Filter: \r\n   Today\r\n\r\nParent Folder: \r\n   "
              "Pre Defined Profiles\r\n\r\nCustom query profile: No\r\n\r\nShow query results only: No\r\n\r\n"
              "This profile displays the worklist\r\nafter the query.");
}

TEST_F(ConfigurationListsTest, OnePrinterIsTheDefault) {
    DMPrinterList printers;
    DMPrinterConfiguration values("A");
    printers.UpdatePrinter(DMPrinterConfiguration(), values);
    EXPECT_TRUE(printers.FindPrinter("A")->isDefault) << "the only one";
    values = DMPrinterConfiguration("B");
    values.isDefault = true;
    printers.UpdatePrinter(DMPrinterConfiguration(), values);
    EXPECT_FALSE(printers.FindPrinter("A")->isDefault);
    printers.DeletePrinter("B");
    printers.DeletePrinter("B");
    EXPECT_TRUE(printers.FindPrinter("A")->isDefault);
    EXPECT_EQ(printers.GetPrinter(1), nullptr);

    printers.GetPrinter(0)->type = "DICOM";
    printers.GetPrinter(0)->aeTitle = "FILM";
    printers.GetPrinter(0)->ipAddress = "10.0.0.8";
    EXPECT_THAT(printers.DescribePrinters(), ElementsAre("DICOM\r\nDefault\r\nFILM@10.0.0.8:104\r\n"));
}

TEST_F(ConfigurationListsTest, OnlyAdministratorsDeleteThePrintersOfTheMachine) {
    DMPrinterList printers;
    for (const bool isOfMachine : {true, false}) {
        DMPrinterConfiguration printer(isOfMachine ? "Shared" : "Mine");
        printer.SetReadOnly(isOfMachine);
        printers.UpdatePrinter(DMPrinterConfiguration(), printer);
    }
    {
        const test::OrdinaryUser user;
        const test::ScriptedMessageBoxes boxes{platform::IDOK};
        EXPECT_TRUE(printers.MayDeletePrinter("Mine"));
        EXPECT_FALSE(printers.MayDeletePrinter("Shared"));
        EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("'Shared', only an administrator can remove it.")));
    }
    DestroyPermission();
    EXPECT_TRUE(printers.MayDeletePrinter("Shared"));
}

TEST_F(ConfigurationListsTest, AnOverlayConfigurationInUseStays) {
    DMHangingProtocolManager protocols;
    DMDicomOverlayConfigurationList overlays(protocols);
    EXPECT_EQ(overlays.GetFirstDicomOverlayConfiguration(), nullptr);
    overlays.CreateDefaultDicomOverlayConfigurations();
    for (const auto& overlay : overlays)
        overlay->SetReadOnly(false);
    EXPECT_EQ(overlays.GetFirstDicomOverlayConfiguration(), overlays[0]);

    DMHangingProtocol protocol({{true, 1, 1, true}}, "MR");
    auto& viewPort = protocol.GetMonitor(0).GetViewPortAt(0).mViewPortPresentationState;
    viewPort.SetDicomOverlayConfiguration(overlays.FindDicomOverlayConfiguration("MR"));
    protocols.AddHangingProtocol(protocol);
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    overlays.DeleteDicomOverlayConfiguration("MR");
    EXPECT_THAT(boxes.Texts(), ElementsAre("Unable to remove the DICOM Overlay Configuration 'MR', because 1 "
                                           "reference(s) to it exist.\n\n\t'MR'"));
    overlays.DeleteDicomOverlayConfiguration("CT");
    EXPECT_EQ(test::FailureOf([&] { overlays.DeleteDicomOverlayConfiguration("CT"); }),
              "Invalid pointer to a DICOM overlay configuration.\n");
}
