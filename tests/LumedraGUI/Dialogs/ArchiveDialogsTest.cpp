#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationList.h"
#include "LumedraDataModel/Settings/Archives/DMDicomNetworkConfiguration.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileFolderList.h"
#include "LumedraDataModel/Settings/Archives/DMPACSProfileManager.h"
#include "LumedraDataModel/Settings/Archives/DMSearchFilterList.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraDataModel/Settings/HangingProtocols/DMMonitorManagerSetting.h"
#include "LumedraGUI/Dialogs/Archives/EditArchiveLocations.h"
#include "LumedraGUI/Dialogs/Archives/EditDicomNetwork.h"
#include "LumedraGUI/Dialogs/Archives/EditPacsProfiles.h"
#include "LumedraGUI/Dialogs/Workstation/EditVirtualMonitors.h"
#include "Platform/Dialogs/ControlText.h"
#include "Support/Desktop.h"
#include "Support/OrdinaryUser.h"
#include "Support/Sandbox.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/ServerProcess.h"
#include "Support/StoredForm.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QTcpServer>
#include <QTest>

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

using namespace testing;
using platform::Dialog;

namespace {

using Step = test::ScriptedDialogs::Step;

constexpr int newButton = 5734, editButton = 5695, deleteButton = 5632, objectList = 5705;
constexpr int nameEdit = 5668, addressEdit = 5702, portEdit = 5673, aeTitleEdit = 5644;

void Click(const Dialog& dialog, int id) {
    dialog.Control<QAbstractButton>(id)->click();
}

void Enter(const Dialog& dialog, int id, const char* text) {
    auto* const edit = dialog.Control<QLineEdit>(id);
    if (!edit)
        return platform::SetControlText(*dialog.Control(id), text);
    edit->clear();
    QTest::keyClicks(edit, text);
}

Step Press(int id) {
    return [=](const Dialog& dialog) { Click(dialog, id); };
}

Step PressWith(const char* selected, int id) {
    return [=](const Dialog& dialog) {
        Enter(dialog, objectList, selected);
        Click(dialog, id);
    };
}

// The user confirms each of these values, and is told what is wrong with it.
void TryWrongValues(const Dialog& dialog, std::initializer_list<std::tuple<int, const char*, const char*>> values) {
    for (const auto& [id, value, fault] : values) {
        const std::string right = platform::GetControlText(*dialog.Control(id));
        Enter(dialog, id, value);
        Click(dialog, platform::IDOK);
        EXPECT_THAT(test::GetFieldNote(dialog), HasSubstr(fault));
        EXPECT_TRUE(dialog.Control(id)->hasFocus());
        Enter(dialog, id, right.c_str());
    }
}

class ArchiveDialogsTest : public Test {
protected:
    ArchiveDialogsTest() { Start(); }
    ~ArchiveDialogsTest() override { End(); }

    void Start() {
        document = std::make_unique<DMLumedraDoc>();
        document->OnNewDocument();
    }
    // As if the program had been killed.
    void End() {
        document.reset();
        DMDicomTasking::DestroyInstance();
        DestroyPermission();
    }
    void Restart() {
        End();
        Start();
    }

    const DMPACSProfile& GetProfile(const char* name) {
        return *document->GetPACSProfileManager().GetProfileByName(name);
    }

    std::unique_ptr<DMLumedraDoc> document;
};

} // namespace

TEST_F(ArchiveDialogsTest, AnArchiveIsAddedOnceItsValuesAreRight) {
    const auto fill = [](const Dialog& dialog) {
        QTest::keyClicks(QApplication::focusWidget(), "Hospital");
        Enter(dialog, addressEdit, "10.0.0.7");
        Enter(dialog, portEdit, "11112");
        Enter(dialog, aeTitleEdit, "PACS");
        test::SavePicture(*dialog.Control(nameEdit)->window(), "archive-location");
        TryWrongValues(dialog, {{nameEdit, "LOCAL", "already in use"},
                                {nameEdit, " ", "enter a name"},
                                {addressEdit, "10.0.0", "four numbers up to 255"},
                                {portEdit, "65536", "between 1 and 65535"},
                                {aeTitleEdit, "", "enter the Application Entity Title"},
                                {aeTitleEdit, "ARCHIVE OF THE CLINIC", "up to 16"}});
        Click(dialog, platform::IDOK);
    };
    const test::ScriptedDialogs user({Press(newButton), fill, [](const Dialog& list) {
                                          EXPECT_EQ(platform::GetControlText(*list.Control(objectList)), "Hospital");
                                          Click(list, platform::IDOK);
                                      }});
    EditArchiveLocations(*document, nullptr);
    Restart();
    const DMArchiveLocation& archive = *document->GetArchiveLocations().FindArchiveLocation("Hospital");
    EXPECT_EQ(archive.GetConnectionString(), "10.0.0.7:11112");
    EXPECT_EQ(archive.GetAETitle(), "PACS");
    EXPECT_TRUE(archive.IsReadOnly()) << "An administrator makes it for all users.";
}

TEST_F(ArchiveDialogsTest, WhatAnotherAdministratorSetsUpMeanwhileIsSeenAndStays) {
    DMPACSProfileManager othersProfiles;
    DMArchiveLocationList others(othersProfiles);
    others.LoadArchiveLocations();
    const auto store = [&](const char* name, int port) {
        DMArchiveLocation location = *others[0];
        location.SetName(name);
        location.SetPort(port);
        const auto* const known = others.FindArchiveLocation(name);
        others.UpdateArchiveLocation(known ? *known : location, location);
    };
    store("Local", 1);
    const test::ScriptedDialogs user({PressWith("Local", editButton),
                                      [&](const Dialog& dialog) {
                                          EXPECT_EQ(platform::GetControlText(*dialog.Control(portEdit)), "1");
                                          store("Hospital", 4);
                                          Enter(dialog, portEdit, "3");
                                          Click(dialog, platform::IDOK);
                                      },
                                      Press(platform::IDOK)});
    EditArchiveLocations(*document, nullptr);
    Restart();
    EXPECT_EQ(document->GetArchiveLocations().FindArchiveLocation("Local")->GetPort(), 3);
    EXPECT_EQ(document->GetArchiveLocations().FindArchiveLocation("Hospital")->GetPort(), 4);
}

TEST_F(ArchiveDialogsTest, ADiscNeedsItsFolderAlone) {
    const test::ScriptedDialogs user({Press(newButton),
                                      [](const Dialog& dialog) {
                                          Enter(dialog, nameEdit, "Disc");
                                          Enter(dialog, portEdit, "");
                                          Click(dialog, 5795);
                                          EXPECT_FALSE(dialog.Control(portEdit)->isEnabled());
                                          TryWrongValues(dialog, {{5650, "", "choose the folder"}});
                                          Enter(dialog, 5650, "D:\\");
                                          Click(dialog, platform::IDOK);
                                      },
                                      Press(platform::IDOK)});
    EditArchiveLocations(*document, nullptr);
    const DMArchiveLocation& disc = *document->GetArchiveLocations().FindArchiveLocation("Disc");
    EXPECT_EQ(disc.GetLocationType(), ArchiveLocationType::DicomDir);
    EXPECT_EQ(disc.GetDicomDirDirectory(), "D:\\");
}

TEST_F(ArchiveDialogsTest, ADiscIsNotOfferedAsTheMasterArchiveAndDoesNotBecomeIt) {
    auto& locations = document->GetArchiveLocations();
    const DMArchiveLocation disc("Disc", "D:\\", false);
    const DMArchiveLocation hospital("Hospital", "10.0.0.7", "PACS", 104, ArchiveLocationType::Archive, "", false, 0);
    for (const auto& location : {disc, hospital})
        locations.UpdateArchiveLocation(location, location);
    const auto choose = [&](const char* preselected) {
        const test::ScriptedDialogs user({[=](const Dialog& dialog) {
            const auto* const list = dialog.findChild<QListWidget*>();
            EXPECT_EQ(platform::GetControlText(*list), preselected);
            EXPECT_THAT(list->findItems("", Qt::MatchContains), SizeIs(2));
            EXPECT_THAT(list->findItems("Disc", Qt::MatchExactly), IsEmpty());
            Click(dialog, platform::IDOK);
        }});
        ChooseMasterArchiveLocation(*document, nullptr);
        return locations.GetMasterArchiveLocation()->GetName();
    };
    EXPECT_EQ(choose("Local"), "Local");
    locations.SetMasterArchiveLocation(locations.FindArchiveLocation("Disc")); // by an earlier version
    EXPECT_EQ(choose("Local"), "Local");
    for (const auto& location : locations)
        location->SetMaster(false);
    locations.Sort([](const auto& one, const auto& other) { return one.GetName() < other.GetName(); });
    EXPECT_EQ(locations.GetMasterArchiveLocation()->GetName(), "Hospital");
}

TEST_F(ArchiveDialogsTest, WhoDeletesTheMasterArchiveChoosesAnotherOne) {
    auto& locations = document->GetArchiveLocations();
    for (const char* const name : {"Other hospital", "New"}) {
        const DMArchiveLocation archive(name, "10.0.0.7", "PACS", 104, ArchiveLocationType::Archive, "", false, 0);
        locations.UpdateArchiveLocation(archive, archive);
    }
    for (const auto& profile : document->GetPACSProfileManager().GetProfiles())
        profile->SetArchiveLocation(locations.FindArchiveLocation("New"));
    const test::ScriptedDialogs user({[](const Dialog& list) {
                                          Enter(list, objectList, "Local");
                                          Click(list, deleteButton);
                                          Click(list, platform::IDOK);
                                      },
                                      [](const Dialog& master) {
                                          auto* const names = master.findChild<QListWidget*>();
                                          names->setCurrentItem(names->findItems("New", Qt::MatchExactly).at(0));
                                          Click(master, platform::IDOK);
                                      }});
    EditArchiveLocations(*document, nullptr);
    EXPECT_THAT(locations.GetNames(), ElementsAre("Other hospital", "New"));
    EXPECT_EQ(locations.GetMasterArchiveLocation()->GetName(), "New");
}

TEST_F(ArchiveDialogsTest, OthersSeeWhatOnlyAnAdministratorMayChange) {
    Restart(); // now the administrator's settings are stored
    const test::OrdinaryUser ordinaryUser;
    DestroyPermission();
    const auto look = [](Dialog& dialog) {
        EXPECT_THAT(dialog.windowTitle().toStdString(), EndsWith("- read only"));
        EXPECT_FALSE(dialog.Control(platform::IDOK)->isEnabled());
        for (const auto* const edit : dialog.findChildren<QLineEdit*>())
            EXPECT_TRUE(edit->isReadOnly());
        test::SavePicture(dialog, "read-only");
        QTest::keyClick(&dialog, Qt::Key_Return);
    };
    const auto lookAtList = [](const Dialog& list) {
        list.Control<QListWidget>(objectList)->setCurrentRow(1);
        for (const int button : {newButton, editButton, deleteButton})
            EXPECT_FALSE(list.Control(button)->isEnabled());
        Click(list, platform::IDOK);
    };
    const test::ScriptedDialogs user(
        {PressWith("Local", editButton), look, Press(platform::IDOK), look, look, lookAtList, look});
    EditArchiveLocations(*document, nullptr);
    ChooseMasterArchiveLocation(*document, nullptr);
    EditWorkListServer(*document, nullptr);
    EditVirtualMonitors(*document, nullptr);
    MapVirtualMonitors(*document, nullptr);
}

TEST_F(ArchiveDialogsTest, AProfileIsMadeWithAllThatItNeeds) {
    for (const char* const name : {"Local Today", "Local All Archive", "Query Criteria"})
        document->GetPACSProfileManager().GetProfileByName(name)->SetReadOnly(false);
    const auto deleteAll = [](const Dialog& list) {
        while (list.Control<QListWidget>(objectList)->count() > 0)
            Click(list, deleteButton);
        Click(list, platform::IDOK);
    };
    const test::ScriptedDialogs user({
        deleteAll, // profiles
        deleteAll, // archives
        Press(newButton),
        [](const Dialog& profile) {
            Enter(profile, 5782, "Chest");
            Click(profile, platform::IDOK);
            EXPECT_THAT(test::GetFieldNote(profile), HasSubstr("no archive location"));
            const test::ScriptedDialogs onTheWay({
                Press(newButton),
                [](const Dialog& archive) {
                    Enter(archive, nameEdit, "Hospital");
                    Click(archive, platform::IDOK);
                },
                Press(platform::IDOK),
            });
            Click(profile, 5535);
            EXPECT_EQ(platform::GetControlText(*profile.Control(5631)), "Hospital");
            Enter(profile, 5844, "All Archive");
            Click(profile, 5814);
            test::SavePicture(*profile.Control(5782)->window(), "profile");
            Click(profile, platform::IDOK);
        },
        Press(platform::IDOK),
    });
    EditPacsProfiles(*document, nullptr);
    EditArchiveLocations(*document, nullptr);
    EditPacsProfiles(*document, nullptr);
    for (int start = 0; start < 2; ++start) {
        const DMPACSProfile& profile = GetProfile("Chest");
        ASSERT_TRUE(profile.GetArchiveLocation() && profile.GetSearchFilter() && profile.GetParentFolder());
        EXPECT_EQ(profile.GetArchiveLocation()->GetName(), "Hospital");
        EXPECT_EQ(profile.GetSearchFilter()->GetName(), "All Archive");
        EXPECT_THAT(profile.GetParentFolder()->GetProfiles(), ElementsAre(&profile));
        EXPECT_FALSE(profile.ShowsWorkListViewer());
        Restart();
    }
}

TEST_F(ArchiveDialogsTest, ThereAreAtMost99Profiles) {
    DMPACSProfileManager& profiles = document->GetPACSProfileManager();
    while (profiles.GetProfiles().GetCount() < 99)
        profiles.AddProfile(DMPACSProfile({}, nullptr, nullptr, nullptr, DMSelectionFilter(), false, true, false));
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    const test::ScriptedDialogs user({
        Press(newButton),
        [](const Dialog& list) {
            Enter(list, objectList, "UnNamedPACSProfile");
            Click(list, deleteButton);
            Click(list, newButton);
        },
        Press(platform::IDCANCEL),
        Press(platform::IDOK),
    });
    EditPacsProfiles(*document, nullptr);
    EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("maximum number of PACS Profiles has been reached")));
}

TEST_F(ArchiveDialogsTest, RenamedThingsKeepTheirProfiles) {
    const auto rename = [](const Dialog& dialog) {
        Enter(dialog, nameEdit, "Renamed");
        Click(dialog, platform::IDOK);
    };
    const test::ScriptedDialogs user({
        PressWith("Local", editButton),
        rename,
        Press(platform::IDOK), //
        PressWith("Pre Defined Profiles", editButton),
        rename,
        Press(platform::IDOK),
    });
    EditArchiveLocations(*document, nullptr);
    EditPacsProfileFolders(*document, nullptr);
    Restart();
    EXPECT_EQ(GetProfile("Local Today").GetArchiveLocation()->GetName(), "Renamed");
    EXPECT_EQ(GetProfile("Local Today").GetParentFolder()->GetName(), "Renamed");
}

TEST_F(ArchiveDialogsTest, AProfileWithoutItsArchiveGetsAnotherOnlyFromTheUser) {
    DMPACSProfile& profile = *document->GetPACSProfileManager().GetProfileByName("Local Today");
    profile.SetArchiveLocation(nullptr);
    profile.SetMissingLocationName("Hospital");
    const test::ScriptedDialogs user({
        PressWith("Local Today", editButton),
        [](const Dialog& edited) {
            Click(edited, platform::IDOK);
            EXPECT_THAT(test::GetFieldNote(edited), HasSubstr("\"Hospital\" no longer exists"));
            Enter(edited, 5631, "Local");
            Click(edited, platform::IDOK);
        },
        Press(platform::IDOK),
    });
    EditPacsProfiles(*document, nullptr);
    ASSERT_TRUE(GetProfile("Local Today").GetArchiveLocation());
    EXPECT_EQ(GetProfile("Local Today").GetArchiveLocation()->GetName(), "Local");
}

TEST_F(ArchiveDialogsTest, AProfileKeepsItsArchiveAndFilterUnlessTheUserMakesOthersOnTheWay) {
    DMPACSProfileManager othersProfiles;
    DMArchiveLocationList others(othersProfiles);
    others.LoadArchiveLocations();
    const DMArchiveLocation hospital("Hospital", "10.0.0.7", "PACS", 104, ArchiveLocationType::Archive, "", false, 0);
    others.UpdateArchiveLocation(hospital, hospital);
    constexpr int locationList = 5631, locationButton = 5535, filterList = 5844, filterButton = 5534;
    const auto name = [](const char* text, int id = nameEdit) {
        return [=](const Dialog& dialog) {
            Enter(dialog, id, text);
            Click(dialog, platform::IDOK);
        };
    };
    const auto edit = [](const Dialog& profile, int button, int list, std::vector<Step> steps) {
        const test::ScriptedDialogs onTheWay(std::move(steps));
        Click(profile, button);
        return platform::GetControlText(*profile.Control(list));
    };
    const test::ScriptedDialogs user({[&](const Dialog& profile) {
        EXPECT_EQ(edit(profile, locationButton, locationList, {Press(platform::IDOK)}), "Local");
        EXPECT_EQ(edit(profile, locationButton, locationList,
                       {Press(newButton), name("New"), PressWith("New", editButton), name("Renamed"),
                        PressWith("Hospital", editButton), name("Clinic"), Press(platform::IDOK)}),
                  "Renamed");
        EXPECT_EQ(edit(profile, filterButton, filterList, {Press(platform::IDOK)}), "Today");
        EXPECT_EQ(
            edit(profile, filterButton, filterList, {Press(newButton), name("A week", 5669), Press(platform::IDOK)}),
            "A week");
        Click(profile, platform::IDCANCEL);
    }});
    EditPacsProfile(*document, *document->GetPACSProfileManager().GetProfileByName("Local Today"), nullptr);
}

TEST_F(ArchiveDialogsTest, TheWorkstationListensWhereItShould) {
    QTcpServer other;
    ASSERT_TRUE(other.listen());
    const std::string occupied = std::to_string(other.serverPort()), free = std::to_string(test::FreePort());
    const auto listenOn = [](const std::string& port) {
        return [=](const Dialog& dialog) {
            Enter(dialog, 5691, "READING1");
            Enter(dialog, 5692, port.c_str());
            Click(dialog, platform::IDOK);
        };
    };
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    const test::ScriptedDialogs user({listenOn(free), listenOn(occupied), Press(platform::IDCANCEL)});
    EditDicomConnectivity(*document, nullptr);
    EditDicomConnectivity(*document, nullptr);
    EXPECT_EQ(boxes.Texts().size(), 1u) << "The port is in use.";
    EXPECT_EQ(std::to_string(document->GetDicomNetwork().GetDicomConnectivity().GetPort()), free);
    EXPECT_EQ(document->GetDicomNetwork().GetDicomConnectivity().GetAETitle(), "READING1");
}

TEST_F(ArchiveDialogsTest, TheTitleCanBeChangedWhileSomebodyElseListensOnThePort) {
    QTcpServer other;
    ASSERT_TRUE(other.listen());
    document->GetDicomNetwork().SetDicomConnectivity({"READING1", other.serverPort()});
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    const test::ScriptedDialogs user({[](const Dialog& dialog) {
        Enter(dialog, 5691, "READING2");
        Click(dialog, platform::IDOK);
    }});
    EditDicomConnectivity(*document, nullptr);
    EXPECT_EQ(document->GetDicomNetwork().GetDicomConnectivity().GetAETitle(), "READING2");
}

TEST_F(ArchiveDialogsTest, WhoAddsAnArchiveToTheViewerOfADiscGetsItsImages) {
    const auto disc = test::SandboxFolder() / "viewer-disc";
    std::filesystem::create_directories(disc);
    std::ofstream(disc / "DICOMDIR") << "for the name only";
    const auto folder = std::filesystem::current_path();
    std::filesystem::current_path(disc);
    End();
    test::ClearSettings();
    Start();
    const int port = document->GetDicomNetwork().GetDicomConnectivity().GetPort();
    EXPECT_NE(GetListenPort(), port);
    const test::ScriptedDialogs user({
        Press(newButton),
        [](const Dialog& archive) {
            Enter(archive, nameEdit, "Hospital");
            Click(archive, platform::IDOK);
        },
        Press(platform::IDOK),
    });
    EditArchiveLocations(*document, nullptr);
    EXPECT_EQ(GetListenPort(), port);
    std::filesystem::current_path(folder);
}

TEST_F(ArchiveDialogsTest, VirtualMonitorsAreNamedAndMapped) {
    const test::ScriptedDialogs user({
        Press(newButton),
        [](const Dialog& monitor) {
            TryWrongValues(monitor, {{nameEdit, "Virtual Monitor 1", "already in use"}});
            Enter(monitor, nameEdit, " Wall ");
            Click(monitor, platform::IDOK);
        },
        PressWith("Wall", editButton),
        Press(platform::IDOK), // nothing was changed
        Press(platform::IDOK),
        [](const Dialog& map) {
            EXPECT_EQ(platform::GetControlText(*map.Control(5721)), "DISPLAY1");
            Enter(map, 5722, "Wall");
            Enter(map, 5721, "DISPLAY2");
            Enter(map, 5722, "Virtual Monitor 0");
            EXPECT_EQ(platform::GetControlText(*map.Control(5721)), "DISPLAY1");
            test::SavePicture(*map.Control(5721)->window(), "map");
            Click(map, platform::IDOK);
        },
    });
    EditVirtualMonitors(*document, nullptr);
    MapVirtualMonitors(*document, nullptr);
    EXPECT_THAT(document->GetMonitorManager().GetVirtualMonitors(),
                ElementsAre(DMVirtualMonitor{"Virtual Monitor 0", 0}, DMVirtualMonitor{"Virtual Monitor 1", 1},
                            DMVirtualMonitor{"Wall", 1}));
    DMMonitorManager stored;
    ASSERT_TRUE(DMMonitorManagerSetting(stored).Load());
    EXPECT_EQ(stored.GetVirtualMonitors(), document->GetMonitorManager().GetVirtualMonitors());
}

TEST_F(ArchiveDialogsTest, AMonitorThatIsSwitchedOffKeepsItsPlaceUntilTheUserChoosesAnother) {
    DMMonitorManager& monitors = document->GetMonitorManager();
    const DMVirtualMonitor absent{.name = "Virtual Monitor 1", .physicalMonitorNumber = 0, .absentMonitorNumber = 2};
    monitors.ReplaceVirtualMonitor(absent.name, absent);
    const auto passBy = [&](const Dialog& map) {
        Enter(map, 5722, absent.name.c_str());
        QFocusEvent byTabKey(QEvent::FocusIn, Qt::TabFocusReason);
        QApplication::sendEvent(map.Control(5721), &byTabKey);
    };
    const auto passByAndConfirm = [&](const Dialog& map) {
        passBy(map);
        Click(map, platform::IDOK);
    };
    const auto choose = [&](const Dialog& map) {
        passBy(map);
        QTest::keyClick(map.Control(5721), Qt::Key_Space);
        Click(map, platform::IDOK);
    };
    const test::ScriptedDialogs user({passByAndConfirm, choose});
    MapVirtualMonitors(*document, nullptr);
    EXPECT_EQ(*monitors.FindVirtualMonitor(absent.name), absent);
    MapVirtualMonitors(*document, nullptr);
    EXPECT_EQ(*monitors.FindVirtualMonitor(absent.name), (DMVirtualMonitor{absent.name, 0}));
}
