#include "DicomDataModel/Tasks/DMDicomTasking.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/Monitors/DMVirtualMonitor.h"
#include "LumedraDataModel/Monitors/FitHangingProtocols.h"
#include "LumedraDataModel/Monitors/ReplacedMonitors.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "LumedraDataModel/Settings/HangingProtocols/DMHangingProtocolManagerSetting.h"
#include "LumedraDataModel/Settings/HangingProtocols/DMMonitorManagerSetting.h"
#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationList.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/TreeBuilder.h"
#include "StudyDataModel/WorkList/DMWorkList.h"
#include "Support/OrdinaryUser.h"
#include "Support/ScriptedMessageBoxes.h"
#include "Support/StoredForm.h"

#include <gmock/gmock.h>

namespace {

using platform::IDOK;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

// The document of a workstation with two monitors, as it starts with what the settings hold.
class VirtualMonitorsTest : public testing::Test {
protected:
    VirtualMonitorsTest() { test::ClearSettings(); }
    ~VirtualMonitorsTest() override {
        Close();
        test::ClearSettings();
    }

    void Start() {
        document = std::make_unique<DMLumedraDoc>();
        ASSERT_TRUE(document->OnNewDocument());
    }
    void Close() {
        if (document)
            document->SaveSettings();
        document.reset();
        DMDicomTasking::DestroyInstance();
    }

    static void Store(const std::vector<DMVirtualMonitor>& monitors) {
        DMMonitorManager manager;
        for (const auto& monitor : monitors)
            manager.AddVirtualMonitor(monitor);
        ASSERT_TRUE(DMMonitorManagerSetting(manager).Save());
    }

    // For CT, each with this number of monitors, all enabled.
    static void StoreHangingProtocols(std::initializer_list<int> monitorCounts, bool withNames = true) {
        DMHangingProtocolManager protocols;
        for (const int count : monitorCounts) {
            DMHangingProtocol protocol("With " + std::to_string(count));
            protocol.mMatchingCriteria.AddCriterium(DMCriterium(tag::Modality, "CT"));
            while (protocol.GetNumberOfMonitors() < static_cast<std::size_t>(count))
                protocol.AddMonitor({true, 1, 1, true});
            protocols.AddHangingProtocol(protocol);
        }
        if (!withNames)
            for (const auto& protocol : protocols.GetHangingProtocols())
                protocol->SetName("");
        DMDicomOverlayConfigurationList overlays{protocols};
        DMWindowLevelManager windowLevels{protocols};
        ASSERT_TRUE(DMHangingProtocolManagerSetting(protocols, overlays, windowLevels).Save());
    }

    const std::vector<DMVirtualMonitor>& Monitors() { return document->GetMonitorManager().GetVirtualMonitors(); }
    std::vector<std::size_t> GetShown(const char* protocol) {
        return GetShownMonitors(*document->GetHangingProtocolManager().GetHangingProtocolByName(protocol),
                                document->GetMonitorManager());
    }
    std::vector<std::size_t> CountProtocolMonitors() {
        std::vector<std::size_t> counts;
        for (const auto& protocol : document->GetHangingProtocolManager().GetHangingProtocols())
            counts.push_back(protocol->GetNumberOfMonitors());
        return counts;
    }

    const ReplacedMonitors monitors{{1600, 1200}, {1600, 1200}};
    std::unique_ptr<DMLumedraDoc> document;
};

} // namespace

TEST_F(VirtualMonitorsTest, AFreshWorkstationHasOneForEachMonitor) {
    Start();
    const DMVirtualMonitor first{"Virtual Monitor 0", 0}, second{"Virtual Monitor 1", 1};
    EXPECT_THAT(Monitors(), ElementsAre(first, second));
    EXPECT_THAT(CountProtocolMonitors(), Each(2u));
}

TEST_F(VirtualMonitorsTest, FollowTheMonitorsUnlessTheUserHasChangedThem) {
    for (int round = 0; round < 2; ++round) {
        {
            const ReplacedMonitors single{{1600, 1200}};
            Start();
            EXPECT_THAT(GetShown("2 X 2"), ElementsAre(0u));
            EXPECT_THAT(GetShown("AP-LAT (CR)"), ElementsAre(0u));
            Close();
        }
        Start();
        EXPECT_THAT(GetShown("2 X 2"), ElementsAre(0u, 1u));
        EXPECT_THAT(GetShown("AP-LAT (CR)"), ElementsAre(0u, 1u));
        Close();
    }
    Start();
    DMMonitorManager edited = document->GetMonitorManager();
    edited.ReplaceVirtualMonitor("Virtual Monitor 0", {"Left", 1});
    document->GetMonitorManager() = edited;
    document->GetSettings().SaveVirtualMonitors();
    Close();
    Start();
    EXPECT_THAT(Monitors(), ElementsAre(DMVirtualMonitor{"Left", 1}, DMVirtualMonitor{"Virtual Monitor 1", 1}));
    EXPECT_THAT(GetShown("2 X 2"), ElementsAre(0u));
}

TEST_F(VirtualMonitorsTest, FollowTheMonitorsThatComeAndGoWhileTheProgramRuns) {
    {
        const ReplacedMonitors single{{1600, 1200}};
        Start();
        EXPECT_THAT(GetShown("2 X 2"), ElementsAre(0u));
    }
    document->GetSettings().FollowMonitors();
    EXPECT_THAT(GetShown("2 X 2"), ElementsAre(0u, 1u));
    const ReplacedMonitors single{{1600, 1200}};
    document->GetSettings().FollowMonitors();
    EXPECT_THAT(GetShown("2 X 2"), ElementsAre(0u));
    Close();
    DMMonitorManager stored;
    EXPECT_FALSE(DMMonitorManagerSetting(stored).Load()) << "Nobody has made such a map.";
}

TEST_F(VirtualMonitorsTest, ImagesOfAMonitorThatHasGoneAreShownOnTheOthers) {
    StoreHangingProtocols({2, 1});
    Start();
    auto& workList = document->GetWorkList();
    Add(Add(Add(Add(workList)), {{tag::Modality, "CT"}}));
    workList.SetSelected(true, false, true);
    document->GetHangingProtocolManager().SelectHangingProtocol("With 2");
    const ReplacedMonitors single{{1600, 1200}};
    document->GetSettings().FollowMonitors();
    EXPECT_TRUE(document->GetHanging().BuildDisplaySets());
    EXPECT_EQ(document->GetHangingProtocolManager().GetSelectedHangingProtocol()->GetName(), "1 X 1");
}

// All studies can be viewed, however many monitors the program had when it made its hanging protocols.
TEST_F(VirtualMonitorsTest, GridsDoWithAnyNumber) {
    const auto getCandidates = [this](const char* modality = "US") {
        auto& workList = document->GetWorkList();
        Add(Add(Add(workList)), {{tag::Modality, modality}});
        workList.SetSelected(true, false, true);
        std::vector<std::string> names;
        for (const auto& protocol : document->GetHanging().FindMatchingHangingProtocols(true))
            names.push_back(protocol.GetName());
        return names;
    };
    Start();
    EXPECT_THAT(getCandidates(), ElementsAre("1 X 1", "2 X 2", "1 X 2", "2 X 1"));
    Close();
    const ReplacedMonitors single{{1600, 1200}};
    Start();
    // The user sees one monitor, and changes what he sees.
    auto& seen = document->GetHangingProtocolManager().GetHangingProtocolByName("1 X 1")->GetMonitor(0);
    seen.SetMatrix(1, 3);
    seen.GetViewPortAt(2).tileMatrix = {2, 2};
    EXPECT_THAT(getCandidates(), ElementsAre("1 X 1", "2 X 2", "1 X 2", "2 X 1"));
    seen.GetViewPortAt(0).mDisplayCriteria.AddCriterium(DMCriterium(tag::Modality, "US"));
    EXPECT_THAT(getCandidates(), Contains("1 X 1"));
    seen.GetViewPortAt(0).mDisplayCriteria.RemoveCriterium(tag::Modality);
    document->GetSettings().AddOrUpdateVirtualMonitor(nullptr, {"Projector", 0});
    document->GetSettings().DeleteVirtualMonitor("Projector");
    EXPECT_EQ(Monitors().size(), 2u) << "they do not need it";

    std::erase_if(document->GetHangingProtocolManager().GetHangingProtocols(),
                  [](const auto& protocol) { return protocol->mMatchingCriteria.GetCriteria().empty(); });
    EXPECT_THAT(getCandidates(), ElementsAre("1 X 1")) << "one comes back when it is needed";
    document->GetHangingProtocolManager().GetHangingProtocolByName("1 X 1")->mMatchingCriteria =
        DMCriteriumCollection({}, {DMCriterium(tag::Modality, CriteriumOperator::Contains, {"MR"})});
    EXPECT_THAT(getCandidates(), ElementsAre("1 X 1 (2)")) << "the user's own of this name is for others";
    EXPECT_THAT(getCandidates("CR"), testing::Not(Contains("CR"))) << "half of the images would be missing";
}

TEST_F(VirtualMonitorsTest, OneOfAMonitorThatIsSwitchedOffIsOnTheFirstUntilItComesBack) {
    const DMVirtualMonitor left{"Left", 0}, right{"Right", 1};
    Store({left, right});
    {
        const ReplacedMonitors one{{1600, 1200}};
        test::ScriptedMessageBoxes boxes({IDOK});
        Start();
        EXPECT_THAT(boxes.Texts(), ElementsAre(HasSubstr("'Right' is mapped to system monitor 1.")));
        EXPECT_EQ(Monitors()[1].physicalMonitorNumber, 0);
        Close();
    }
    Start();
    EXPECT_THAT(Monitors(), ElementsAre(left, right));
}

// The monitor of the work list is often the first one, and asleep while somebody reads.
TEST_F(VirtualMonitorsTest, StayOnTheirMonitorsWhileAnotherOneIsSwitchedOff) {
    const auto connect = [](std::initializer_list<const char*> names) {
        std::vector<platform::Monitor> connected;
        for (const char* const name : names) {
            const auto left = static_cast<LONG>(connected.size()) * 10;
            connected.push_back({.name = name, .rect = {left, 0, left + 10, 10}});
        }
        platform::SetMonitorSource([connected] { return connected; });
    };
    connect({"List", "Medical 1", "Medical 2"});
    Start();
    for (const auto& [name, number] : {std::pair("Virtual Monitor 0", 1), {"Virtual Monitor 1", 2}})
        document->GetMonitorManager().ReplaceVirtualMonitor(name, {name, number});
    document->GetSettings().SaveVirtualMonitors();
    const struct {
        std::initializer_list<const char*> connected;
        int first, second; // 0: also when its monitor is not there
    } cases[] = {
        {{"Medical 1", "Medical 2"}, 0, 1}, {{"List", "Medical 2"}, 0, 1},
        {{"List", "Medical 1"}, 1, 0},      {{"List", "Medical 1", "Medical 2"}, 1, 2},
        {{"List", "New 1", "New 2"}, 1, 2}, {{"Medical 1", "Medical 2"}, 0, 1},
    };
    for (const auto& [connected, first, second] : cases) {
        connect(connected);
        document->GetSettings().FollowMonitors();
        EXPECT_EQ(Monitors()[0].physicalMonitorNumber, first) << *connected.begin() << connected.size();
        EXPECT_EQ(Monitors()[1].physicalMonitorNumber, second) << *connected.begin() << connected.size();
    }
    Close();
    Start();
    EXPECT_THAT(Monitors(), ElementsAre(DMVirtualMonitor{"Virtual Monitor 0", 0},
                                        DMVirtualMonitor{"Virtual Monitor 1", 1}, testing::_));
}

TEST_F(VirtualMonitorsTest, AreAddedForHangingProtocolsWithMoreMonitors) {
    Store({{"Virtual Monitor 3", 0}, {"Right", 1}});
    StoreHangingProtocols({1, 4, 2});
    Start();
    ASSERT_EQ(Monitors().size(), 4u);
    EXPECT_EQ(Monitors()[2], (DMVirtualMonitor{"Virtual Monitor 2", 0}));
    EXPECT_EQ(Monitors()[3], (DMVirtualMonitor{"Virtual Monitor 4", 0})) << "the name between is taken";
    EXPECT_THAT(CountProtocolMonitors(), ElementsAre(4u, 4u, 4u));
    const auto& padded = *document->GetHangingProtocolManager().GetHangingProtocolByName("With 1");
    EXPECT_EQ(padded.GetNumberOfEnabledMonitors(), 1u);
    EXPECT_EQ(padded.GetMonitor(2).GetNumberOfViewPorts(), 1u);
}

TEST_F(VirtualMonitorsTest, HangingProtocolsWithoutNamesMakeWayForTheBuiltInOnes) {
    StoreHangingProtocols({1, 2}, false);
    test::ScriptedMessageBoxes boxes({IDOK, IDOK});
    Start();
    ASSERT_EQ(boxes.Texts().size(), 2u);
    EXPECT_THAT(boxes.Texts()[0], HasSubstr("but 2 hanging protocols are lost."));
    EXPECT_THAT(boxes.Texts()[1], HasSubstr("What was stored is kept"));
    EXPECT_FALSE(CountProtocolMonitors().empty());
}

TEST_F(VirtualMonitorsTest, StayInStepWithHangingProtocolsWhenTheyAreEdited) {
    StoreHangingProtocols({2, 1});
    Start();
    document->GetSettings().AddOrUpdateVirtualMonitor(nullptr, {"Projector", 1});
    EXPECT_THAT(CountProtocolMonitors(), ElementsAre(3u, 3u));

    const DMVirtualMonitor projector = Monitors()[2];
    document->GetSettings().AddOrUpdateVirtualMonitor(&projector, {"Wall", 0});
    EXPECT_EQ(Monitors()[2], (DMVirtualMonitor{"Wall", 0}));

    test::ScriptedMessageBoxes boxes({IDOK, IDOK, IDOK});
    const DMVirtualMonitor wall = Monitors()[2];
    document->GetSettings().AddOrUpdateVirtualMonitor(&wall, {"Virtual Monitor 0", 0});
    document->GetSettings().AddOrUpdateVirtualMonitor(nullptr, {"Wall", 1});
    document->GetSettings().DeleteVirtualMonitor("Virtual Monitor 0");
    EXPECT_THAT(boxes.Texts(),
                ElementsAre("The virtual monitor 'Virtual Monitor 0' already exists. Edit is canceled.",
                            "The virtual monitor 'Wall' already exists. Edit is canceled.",
                            "The virtual monitor 'Virtual Monitor 0' is in use by the hanging protocol 'With 1' and "
                            "cannot be deleted."));
    EXPECT_EQ(Monitors()[2], wall);
    EXPECT_THAT(CountProtocolMonitors(), ElementsAre(3u, 3u));

    document->GetSettings().DeleteVirtualMonitor("Wall");
    EXPECT_THAT(CountProtocolMonitors(), ElementsAre(2u, 2u));
    EXPECT_EQ(Monitors().size(), 2u);
}

TEST_F(VirtualMonitorsTest, ChangesOfOrdinaryUsersLastUntilTheProgramEnds) {
    Store({{"Left", 0}, {"Right", 1}});
    {
        const test::OrdinaryUser user;
        DestroyPermission();
        Start();
        const DMVirtualMonitor left = Monitors()[0];
        document->GetSettings().AddOrUpdateVirtualMonitor(&left, {"Middle", 0});
        Close();
    }
    DestroyPermission();
    Start();
    EXPECT_EQ(Monitors()[0].name, "Left");
}
