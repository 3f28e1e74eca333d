#include "LumedraDataModel/DMLumedraDoc.h"

#include "DicomDataModel/Network/DMDicomNetwork.h"
#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraDataModel/EmptySettings.h"
#include "LumedraDataModel/Operations/ArchiveOperations.h"
#include "LumedraDataModel/Operations/DMLumedraDocObserver.h"
#include "LumedraDataModel/Queries/WorkListQueries.h"
#include "LumedraDataModel/Settings/Archives/DMArchiveLocationsSetting.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "LumedraDataModel/Settings/Viewing/DMPictorialIndexConfigurationSetting.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Windows/View.h"
#include "StudyDataModel/Hanging/DMHangingProtocol.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "StudyDataModel/Images/DMImage.h"
#include "StudyDataModel/LoadedImage.h"
#include "StudyDataModel/TreeBuilder.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/Failures.h"
#include "Support/FullDisk.h"
#include "Support/OrdinaryUser.h"
#include "Support/Sandbox.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/StoredForm.h"
#include "Support/Waiting.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Key;
using testing::Not;
using testing::SizeIs;
using testing::UnorderedElementsAre;

namespace {

class Application : public platform::CommandTarget {
public:
    Application() : former(platform::SetApplicationTarget(this)) {}
    ~Application() override { platform::SetApplicationTarget(former); }

    std::vector<unsigned> commands;

private:
    bool OnCmdMsg(unsigned id, int, const std::any&) override {
        commands.push_back(id);
        return false;
    }
    platform::CommandTarget* const former;
};

class HintLog : public platform::View {
public:
    explicit HintLog(DMLumedraDoc& document) : View({.document = &document}, nullptr) {}
    std::vector<int> hints;

private:
    void OnUpdate(View*, int hint, platform::Payload*) override { hints.push_back(hint); }
};

class NoCommand : public CCommand {
public:
    NoCommand() : CCommand("Nothing") {}
    void Execute() override {}
    void Unexecute() override {}
};

class DMLumedraDocTest : public testing::Test {
protected:
    ~DMLumedraDocTest() override { DMDicomTasking::DestroyInstance(); }

    static bool IsStored(const std::string& key, bool perUser = true) {
        return DMRegistry(key, {}, perUser).KeyExists();
    }
    // What one run of the program leaves to the next.
    template <class Change>
    static void Run(Change change) {
        DMLumedraDoc document;
        ASSERT_TRUE(document.OnNewDocument());
        change(document);
        document.SaveSettings();
        document.OnCloseDocument();
    }
    static void Run() {
        Run([](DMLumedraDoc&) {});
    }

    EmptySettings settings;
};

std::vector<std::string> NamesOf(const DMPACSProfileManager& manager) {
    std::vector<std::string> names;
    for (const auto& profile : manager.GetProfiles())
        names.push_back(profile->GetName());
    return names;
}

} // namespace

TEST_F(DMLumedraDocTest, BeginsWithBuiltInSettings) {
    Run([](DMLumedraDoc& document) {
        EXPECT_THAT(document.GetPrinters().GetNames(), ElementsAre("Windows", "Bitmap", "Gif", "Jpeg", "Png", "Tiff"));
        EXPECT_THAT(document.GetWindowLevelManager().GetManagedObjects(), SizeIs(17));
        EXPECT_THAT(document.GetArchiveLocations().GetNames(), ElementsAre("Local"));
        EXPECT_TRUE(document.GetArchiveLocations()[0]->IsMaster());
        EXPECT_THAT(document.GetSearchFilters().GetNames(), ElementsAre("All Archive", "Today"));
        EXPECT_THAT(document.GetPACSProfileFolders().GetNames(),
                    ElementsAre("Pre Defined Profiles", "User Defined Profiles"));
        EXPECT_THAT(NamesOf(document.GetPACSProfileManager()),
                    ElementsAre("Local Today", "Local All Archive", "Query Criteria"));
        EXPECT_EQ(document.GetPACSProfileManager().GetSelectedProfile()->GetName(), "Local Today");
        EXPECT_THAT(document.GetDicomOverlayConfigurations().GetNames(),
                    ElementsAre("Patient Data Left", "Patient Data Right", "CT", "MR"));
        EXPECT_EQ(document.GetHangingProtocolManager().GetCount(), 66u);
        EXPECT_EQ(document.GetHangingProtocolManager().GetSelectedHangingProtocol()->GetName(), "MAMMO CRAN CAU (CR)");
        EXPECT_TRUE(IsStored("ArchiveLocations", false) && IsStored("DicomOverlayConfigurations"));
        EXPECT_FALSE(IsStored("PACSProfiles") || IsStored("HangingProtocolManager"));
    });
    for (const char* key : {"WindowLevelManager", "HangingProtocolManager", "PACSProfiles", "PACSProfileFolders",
                            "SearchFilters", "Printing", "PictorialIndexConfiguration", "NavigationConfiguration"})
        EXPECT_TRUE(IsStored(key)) << key;
}

TEST_F(DMLumedraDocTest, WhoHasStartedBeforeAnAdministratorHadSetItUpAsksTheArchiveThatIsThereNow) {
    {
        const test::OrdinaryUser early;
        Run();
    }
    DestroyPermission();
    DMArchiveLocationsSetting::List locations;
    DMArchiveLocationsSetting::Entries lastSeen;
    DMArchiveLocationsSetting(locations, lastSeen).Load();
    const int index = locations.Add(std::make_unique<DMArchiveLocation>("Hospital", "10.0.0.7", "PACS", 11112,
                                                                        ArchiveLocationType::Archive, "", false, 0));
    locations[index]->SetReadOnly(true);
    ASSERT_TRUE(DMArchiveLocationsSetting(locations, lastSeen).Save());
    DestroyPermission();
    const test::OrdinaryUser user;
    for (int start = 0; start < 2; ++start)
        Run([](DMLumedraDoc& document) {
            EXPECT_THAT(document.GetArchiveLocations().GetNames(), ElementsAre("Hospital"));
            EXPECT_EQ(document.GetArchiveLocations().GetMasterArchiveLocation()->GetName(), "Hospital");
            for (const auto& profile : document.GetPACSProfileManager().GetProfiles())
                EXPECT_EQ(profile->GetArchiveLocation()->GetName(), "Hospital") << profile->GetName();
        });
}

TEST_F(DMLumedraDocTest, AViewerOnADiscBeginsWithThatDisc) {
    const auto disc = test::SandboxFolder() / "viewer-disc";
    std::filesystem::create_directories(disc);
    std::ofstream(disc / "DICOMDIR") << "for the name only";
    const auto folder = std::filesystem::current_path();
    std::filesystem::current_path(disc);
    Run([&](DMLumedraDoc& document) {
        for (const auto& profile : document.GetPACSProfileManager().GetProfiles()) {
            const DMArchiveLocation& location = *profile->GetArchiveLocation();
            EXPECT_EQ(location.GetLocationType(), ArchiveLocationType::DicomDir);
            EXPECT_EQ(location.GetDicomDirDirectory(), disc);
        }
        EXPECT_NE(GetListenPort(), document.GetDicomNetwork().GetDicomConnectivity().GetPort())
            << "the workstation beside it needs that one";
    });
    std::filesystem::current_path(folder);
}

TEST_F(DMLumedraDocTest, SettingsLastFromOneRunToTheNext) {
    Run([](DMLumedraDoc& document) {
        auto& preset = *document.GetWindowLevelManager().FindByName("CT-Liver");
        auto& viewPort = document.GetHangingProtocolManager().GetHangingProtocol(0)->GetMonitor(0).GetViewPortAt(0);
        viewPort.mViewPortPresentationState.SetWindowLevelPreset(dynamic_cast<DMWindowLevel*>(&preset));
        document.GetSettings().SetPictorialIndexConfiguration(DMPictorialIndexConfiguration({"MR"}));
        auto& profiles = document.GetPACSProfileManager();
        profiles.SelectProfile(profiles.GetProfileByName("Query Criteria"));
    });
    DMEasyPersist::WriteDWORD("LogLevel", "LogLevel", static_cast<DWORD>(LogLevel::Warn), true);
    Run([](DMLumedraDoc& document) {
        EXPECT_EQ(GetLogThreshold(), LogLevel::Warn);
        const auto& viewPort =
            document.GetHangingProtocolManager().GetHangingProtocol(0)->GetMonitor(0).GetViewPortAt(0);
        ASSERT_NE(viewPort.mViewPortPresentationState.GetWindowLevelPreset(), nullptr);
        EXPECT_EQ(viewPort.mViewPortPresentationState.GetWindowLevelPreset()->GetName(), "CT-Liver");
        EXPECT_THAT(document.GetPictorialIndexConfiguration().GetModalityList(), ElementsAre("MR"));
        EXPECT_EQ(document.GetPACSProfileManager().GetSelectedProfile()->GetName(), "Query Criteria");
        EXPECT_THAT(NamesOf(document.GetPACSProfileManager()), SizeIs(3));
    });
    SetLogThreshold(LogLevel::Error);
}

TEST_F(DMLumedraDocTest, DamagedListsNeverStopTheStart) {
    Run();
    DMRegistry("HangingProtocolManager", {}, true).DeleteKey();
    DMEasyPersist::WriteDWORD("HangingProtocolManager", "NumberOf_mHangingProtocolVector", 0, true);
    DMEasyPersist::WriteDWORD("WindowLevelManager", "NumberOf_m_vManagedObjects", 0, true);
    DMEasyPersist::WriteDWORD("PACSProfiles", "numberOfSubKeys", 0, true);
    DMEasyPersist::WriteString("PACSProfiles", "SelectedPACSProfileName", "Nowhere to be found", true);
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    Run([](DMLumedraDoc& document) {
        EXPECT_EQ(document.GetHangingProtocolManager().GetCount(), 66u);
        EXPECT_THAT(document.GetWindowLevelManager().GetManagedObjects(), SizeIs(17));
        EXPECT_EQ(document.GetPACSProfileManager().GetSelectedProfile()->GetName(), "Local Today");
    });
    for (const char* key :
         {"HangingProtocolManager.damaged-1", "WindowLevelManager.damaged-1", "PACSProfiles.damaged-1"}) {
        EXPECT_THAT(boxes.Texts().at(0), HasSubstr(key));
        EXPECT_TRUE(IsStored(key));
    }
}

// He may have left the program open there, with the same home folder.
TEST_F(DMLumedraDocTest, WhatTheUserHasChangedOnAnotherWorkstationStays) {
    const auto change = [](const std::vector<std::string>& lists) {
        Run([&](DMLumedraDoc&) {
            for (const auto& list : lists)
                DMEasyPersist::WriteString(list + "\\Changed", "Name", "there", true);
        });
        for (const auto& list : lists)
            EXPECT_TRUE(IsStored(list + "\\Changed")) << list;
    };
    change({"HangingProtocolManager"}); // when he has never ended it before
    test::ClearSettings();
    Run();
    change({"WindowLevelManager", "DicomOverlayConfigurations", "PACSProfiles", "PACSProfileFolders",
            "ArchiveLocations", "SearchFilters", "Printing"});
    Run([](DMLumedraDoc&) {
        DMPictorialIndexConfiguration there({"XA"});
        EXPECT_TRUE(DMPictorialIndexConfigurationSetting(there).Save());
    });
    Run([](DMLumedraDoc& document) {
        EXPECT_THAT(document.GetPictorialIndexConfiguration().GetModalityList(), ElementsAre("XA"));
    });
}

TEST_F(DMLumedraDocTest, HisOwnArchivesAndPrintersOfTwoWorkstationsAreThereAtTheNextStart) {
    const test::OrdinaryUser user;
    const auto setUp = [](DMLumedraDoc& document, const char* name, const char* removed) {
        const DMArchiveLocation archive(name, "10.0.0.7", "PACS", 104, ArchiveLocationType::Archive, "", false, 0);
        document.GetArchiveLocations().UpdateArchiveLocation(archive, archive);
        DMPrinterConfiguration printer(name);
        printer.type = "Jpeg";
        printer.isDefault = true;
        DMPrinterList& printers = document.GetPrinters();
        printers.UpdatePrinter(printer, printer);
        printers.DeletePrinter(removed);
        printers.SavePrinters();
    };
    Run();
    Run([&](DMLumedraDoc& here) {
        Run([&](DMLumedraDoc& there) { setUp(there, "There", "Gif"); });
        setUp(here, "Here", "Png");
        setUp(here, "Here again", "Tiff");
    });
    Run([&](DMLumedraDoc& document) {
        EXPECT_THAT(document.GetArchiveLocations().GetNames(),
                    UnorderedElementsAre("Local", "There", "Here", "Here again"));
        const DMPrinterList& printers = document.GetPrinters();
        EXPECT_THAT(printers.GetNames(),
                    UnorderedElementsAre("Windows", "Bitmap", "Jpeg", "There", "Here", "Here again"));
        EXPECT_EQ(std::ranges::count_if(printers, [](const auto& printer) { return printer->isDefault; }), 1);
    });
}

TEST_F(DMLumedraDocTest, DamagedArchivesOfTheMachineAreKeptAndToldToo) {
    Run();
    DMRegistry("ArchiveLocations\\0", "Archive Type", false).DeleteValue();
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    Run();
    EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("ArchiveLocations.damaged-1")));
    EXPECT_TRUE(DMRegistry("ArchiveLocations.damaged-1\\0", {}, false).KeyExists());
}

// In a process of its own, because a store reads its file only once.
TEST(DMLumedraDocDeathTest, ADamagedFileIsToldAndChangesNothingForOtherUsers) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto startWithDamagedFile = [] {
        const auto folder = std::filesystem::path(std::getenv("HOME")) / ".config" / "lumedra";
        std::filesystem::create_directories(folder);
        std::ofstream(folder / "user-settings.db") << std::string(5000, '?');
        const test::ScriptedMessageBoxes boxes{platform::IDOK};
        {
            DMLumedraDoc document;
            document.OnNewDocument();
            document.SaveSettings();
        }
        EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("user-settings.db.damaged-1")));
        for (const char* key : {"ArchiveLocations", "Printing"})
            EXPECT_TRUE(DMRegistry(key, {}, true).KeyExists());
        const auto form = test::StoredForm({}, platform::RegistryRoot::LocalMachine);
        EXPECT_THAT(form, Not(Contains(Key(HasSubstr("|Location Name")))));
        EXPECT_THAT(form, Not(Contains(Key(HasSubstr("device00")))));
        std::exit(testing::Test::HasFailure() ? 1 : 0);
    };
    EXPECT_EXIT(startWithDamagedFile(), testing::ExitedWithCode(0), "");
}

TEST_F(DMLumedraDocTest, WhatCannotBeStoredIsNoSuccess) {
    DMLumedraDoc document;
    document.OnNewDocument();
    auto& network = document.GetDicomNetwork();
    const test::FullDisk disk;
    EXPECT_EQ(test::FailureOf([&] {
                  network.SetDicomConnectivity({"MINE", 3001});
              }),
              "Could not save the DICOM connectivity.\nPerhaps the disk is full.\n");
    EXPECT_EQ(test::FailureOf([&] { network.SetMwlServerLocation(*document.GetArchiveLocations()[0]); }),
              "Could not save the server of the modality work list.\nPerhaps the disk is full.\n");
}

TEST_F(DMLumedraDocTest, ChangesForWhichThereWasNoRoomAreStoredAtTheEnd) {
    const test::OrdinaryUser user; // who has all lists to himself
    Run([](DMLumedraDoc& document) {
        document.GetSettings().SaveHangingProtocols();
        document.GetSettings().SetNavigationConfiguration(DMNavigationConfiguration({"CT"}));
    });
    std::string removed;
    const DMArchiveLocation archive("Mine", "10.0.0.7", "PACS", 104, ArchiveLocationType::Archive, "", false, 0);
    const DMPACSProfileFolder folder("Mine");
    const DMPrinterConfiguration printer("Mine");
    const DMSearchFilter filter("Mine", {});
    Run([&](DMLumedraDoc& document) {
        auto& protocols = document.GetHangingProtocolManager();
        removed = protocols.GetHangingProtocol(1)->GetName();
        protocols.RemoveHangingProtocol(1);
        const test::FullDisk disk;
        EXPECT_THROW(document.GetSettings().SaveHangingProtocols(), DMException);
        EXPECT_THROW(document.GetSettings().SetNavigationConfiguration(DMNavigationConfiguration({"MR"})), DMException);
        // Dialogs stop at the first list that cannot be saved.
        EXPECT_THROW(document.GetArchiveLocations().UpdateArchiveLocation(archive, archive), DMException);
        document.GetPACSProfileFolders().UpdatePACSProfileFolder(folder, folder);
        document.GetPACSProfileManager().GetProfileByName("Local Today")->SetName("Mine");
        document.GetPrinters().UpdatePrinter(printer, printer);
        EXPECT_THROW(document.GetSearchFilters().UpdateSearchFilter(filter, filter), DMException);
        EXPECT_THROW(document.SaveSettings(), DMException);
    });
    Run([&](DMLumedraDoc& document) {
        for (const auto& protocol : document.GetHangingProtocolManager().GetHangingProtocols())
            EXPECT_NE(protocol->GetName(), removed);
        EXPECT_THAT(document.GetSettings().navigation.GetModalityList(), ElementsAre("MR"));
        EXPECT_THAT(document.GetArchiveLocations().GetNames(), Contains("Mine"));
        EXPECT_THAT(document.GetPACSProfileFolders().GetNames(), Contains("Mine"));
        EXPECT_THAT(NamesOf(document.GetPACSProfileManager()), Contains("Mine"));
        EXPECT_THAT(document.GetPrinters().GetNames(), Contains("Mine"));
        EXPECT_THAT(document.GetSearchFilters().GetNames(), Contains("Mine"));
    });
}

TEST_F(DMLumedraDocTest, AnOrdinaryUserHasSettingsOfHisOwn) {
    const test::OrdinaryUser user;
    Run([](DMLumedraDoc& document) {
        EXPECT_FALSE(document.GetArchiveLocations()[0]->IsReadOnly() || document.GetPrinters()[0]->IsReadOnly());
        document.GetDicomNetwork().SetDicomConnectivity({"MINE", 3001});
        EXPECT_EQ(document.GetDicomNetwork().GetDicomConnectivity().GetPort(), 3001);
    });
    EXPECT_TRUE(IsStored("ArchiveLocations") && IsStored("Printing"));
    EXPECT_FALSE(IsStored("ArchiveLocations", false) || IsStored("Printing", false) ||
                 IsStored("DicomConnectivity", false));
}

TEST_F(DMLumedraDocTest, ATakenPortIsToldAndNothingMore) {
    const int other = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(3007), .sin_addr = {INADDR_ANY}};
    ASSERT_EQ(bind(other, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    ASSERT_EQ(listen(other, 1), 0);
    DMEasyPersist::WriteDWORD("DicomConnectivity", "Port Number", 3007, false);
    const test::ScriptedMessageBoxes boxes{platform::IDOK};
    Run();
    EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("3007")));
    close(other);
}

TEST_F(DMLumedraDocTest, KeepsAHundredObservers) {
    DMLumedraDoc document;
    EXPECT_TRUE(document.GetQueries().IsIdle());
    EXPECT_EQ(document.GetOperations().GetLastObserver(), nullptr);
    const std::weak_ptr first = document.GetOperations().CreateObserver();
    for (int i = 1; i < 100; ++i)
        document.GetOperations().CreateObserver();
    EXPECT_FALSE(first.expired());
    const auto last = document.GetOperations().CreateObserver();
    EXPECT_TRUE(first.expired());
    EXPECT_EQ(document.GetOperations().GetLastObserver(), last);
}

TEST_F(DMLumedraDocTest, OnlyQueriesOfTheWorkListKeepItBusy) {
    DMLumedraDoc document;
    DMWorkList& workList = document.GetWorkList();
    workList.AddChild(std::make_unique<DMDicomTreeElement>(level::Patient));
    DMDicomTreeElement other(level::WorkList);
    const struct {
        OperationType type;
        DMDicomTreeElement& element;
        bool isIdle, isListShown, isCancelled;
    } cases[] = {
        {OperationType::Query, workList, false, false, true},
        {OperationType::Query, *workList.GetChildren()[0], false, true, true},
        {OperationType::Query, other, true, true, true},
        {OperationType::LoadImages, workList, true, true, true},
        {OperationType::Delete, workList, true, true, false},
    };
    for (const auto& [type, element, isIdle, isListShown, isCancelled] : cases) {
        const auto operation = document.GetOperations().CreateObserver();
        document.GetOperations().CreateObserver(); // the last one does not speak for all
        operation->StartOperation(type, {&element});
        EXPECT_EQ(document.GetQueries().IsIdle(), isIdle) << static_cast<int>(type);
        EXPECT_EQ(&document.GetCurrentWorkList() == &workList, isListShown) << static_cast<int>(type);
        document.GetOperations().CancelAllOperations();
        EXPECT_EQ(operation->IsCancelled(), isCancelled) << static_cast<int>(type);
        operation->SetIdle();
    }
}

TEST_F(DMLumedraDocTest, OpensStudiesThatAreSentAsText) {
    constexpr auto text = R"(<SubDataSetPatient><Patient Selected="1"><00100010>Doe, John</00100010></Patient>
        <SubDataSetStudy><Study Selected="1"><0020000d>1.2.3</0020000d></Study>
        <SubDataSetSeries><Series Selected="1"><00080060>CT</00080060></Series>
        <SubDataSetImage><Image Selected="1"><00080018>1.2.3.4</00080018></Image>
        <SubDataSetUnknown><SubDataSetUnknown></SubDataSetUnknown></SubDataSetUnknown></SubDataSetImage>
        </SubDataSetSeries></SubDataSetStudy>
        <SubDataSetStudy><Study Selected="0"></Study></SubDataSetStudy></SubDataSetPatient>)";
    Application application;
    DMLumedraDoc document;
    const auto confirm = [](const DMWorkList&) {};
    EXPECT_EQ(test::FailureOf([&] { document.GetQueries().OpenStudiesFromXml(text, confirm); }),
              "Master archive location is invalid.\n");
    ASSERT_TRUE(document.OnNewDocument());
    document.GetQueries().OpenStudiesFromXml(text + std::string("<HangingProtocol>2 X 2</HangingProtocol>"), confirm);
    EXPECT_THAT(document.GetWorkList().GetStudies(), SizeIs(2));
    EXPECT_THAT(document.GetWorkList().GetSelectedImages(), SizeIs(1));
    EXPECT_EQ(document.GetHangingProtocolManager().GetSelectedHangingProtocol()->GetName(), "2 X 2");
    EXPECT_EQ(document.GetPACSProfileManager().GetSelectedProfile()->GetArchiveLocation(),
              document.GetArchiveLocations()[0]);
    EXPECT_THAT(application.commands, ElementsAre(command::ViewImages));
    document.GetQueries().OpenStudiesFromXml(text, confirm);
    EXPECT_EQ(document.GetHangingProtocolManager().GetSelectedHangingProtocol()->GetName(), "1 X 1")
        << "the one for a single series";

    EXPECT_EQ(test::FailureOf([&] {
                  document.GetQueries().OpenStudiesFromXml("<HangingProtocol>None</HangingProtocol>", confirm);
              }),
              "Hanging protocol does not exist.\n");
    EXPECT_THAT(document.GetWorkList().GetStudies(), SizeIs(2)) << "nothing was lost";
    EXPECT_EQ(document.GetTitle(), "Doe, John");
    document.GetQueries().ClearSelection();
    EXPECT_EQ(document.GetTitle(), "");

    application.commands.clear();
    const auto refuse = [](const DMWorkList&) { throw std::runtime_error("somebody else's"); };
    EXPECT_THROW(document.GetQueries().OpenStudiesFromXml(text, refuse), std::runtime_error);
    EXPECT_THAT(document.GetWorkList().GetStudies(), IsEmpty());
    EXPECT_THAT(application.commands, IsEmpty());
}

TEST_F(DMLumedraDocTest, WhoeverShowsImagesHearsOfTheirEndInTime) {
    DMLumedraDoc document;
    HintLog view(document);
    auto& study = Add(Add(document.GetWorkList()));
    auto& kept = Add(study);
    auto& released = Add(study);
    for (auto* series : {&kept, &released})
        series->AddChild(LoadedImage());
    document.GetWorkList().SetSelected(false, false, true);
    kept.SetSelected(true, false, true);
    auto* image = document.GetWorkList().GetImages().at(1);
    document.GetFrameSelection().SelectFrames(SelectAction::Select, *dynamic_cast<DMImage*>(image)->GetFrameList());

    auto& history = CCommandHistory::Instance();
    history.AddCommand(std::make_unique<NoCommand>());
    Add(Add(document.GetWorkList()));
    document.GetWorkList().GetPatients().back()->RemoveAllChildren(); // as when it is queried again
    EXPECT_EQ(history.GetCount(), 1) << "no image has gone";

    view.hints.clear();
    EXPECT_EQ(document.GetQueries().ReleaseUnselectedImages(), 1);
    EXPECT_EQ(history.GetCount(), 0);
    EXPECT_THAT(view.hints, ElementsAre(hint::ElementsRemoved));
    EXPECT_EQ(document.GetFrameSelection().GetCount(), 0);
    EXPECT_THAT(kept.GetChildren(), SizeIs(1));
    EXPECT_EQ(document.GetQueries().ReleaseUnselectedImages(), 0);
}

// Images of both series lie between each other, so that the memory has holes when one series goes.
TEST_F(DMLumedraDocTest, TheMemoryOfReleasedImagesGoesBackToTheSystem) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "The sanitizer keeps what was freed.";
#endif
    constexpr long size = 100'000, count = 1000;
    const auto getUsedMemory = [] {
        long pages = 0, resident = 0;
        std::ifstream("/proc/self/statm") >> pages >> resident;
        return resident * sysconf(_SC_PAGESIZE);
    };
    DMLumedraDoc document;
    auto& study = Add(Add(document.GetWorkList()));
    auto& kept = Add(study);
    auto& released = Add(study);
    for (int image = 0; image < count; ++image)
        for (auto* series : {&kept, &released})
            series->AddChild(LoadedImage({{tag::StudyDescription, std::string(size, 'x')}}));
    document.GetWorkList().SetSelected(false, false, true);
    kept.SetSelected(true, false, true);

    const long before = getUsedMemory();
    document.GetQueries().ReleaseUnselectedImages();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return getUsedMemory() < before - size * count / 2; }));
}
