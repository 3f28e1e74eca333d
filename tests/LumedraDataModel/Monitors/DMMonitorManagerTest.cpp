#include "LumedraDataModel/Monitors/DMMonitorManager.h"

#include "LumedraDataModel/Monitors/ReplacedMonitors.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QWidget>

#include <gmock/gmock.h>

TEST(DMMonitorManager, FindsTheMonitorOfAPlace) {
    constexpr SIZE wide{1600, 1200}, tall{1200, 1600};
    const struct {
        std::initializer_list<SIZE> monitors;
        RECT rect;
        std::size_t index;
    } cases[] = {
        {{wide}, {100, 100, 200, 200}, 0},
        {{wide}, {5000, 0, 5100, 100}, 0},
        {{wide, tall}, {1500, 0, 1900, 100}, 1},
        {{wide, tall}, {1500, 0, 1650, 100}, 0},
        {{wide, tall}, {-900, 0, -800, 100}, 0},
        {{wide, tall, tall, wide}, {2800, 1500, 2900, 1600}, 2},
        {{wide, tall, tall, wide}, {4000, 0, 5600, 1200}, 3},
        {{}, {0, 0, 100, 100}, 0},
    };
    for (const auto& [sizes, rect, index] : cases) {
        const ReplacedMonitors monitors(sizes);
        EXPECT_EQ(DMMonitorManager().GetMonitorIndex(rect), index) << sizes.size() << " monitors, x = " << rect.left;
    }
}

TEST(DMMonitorManager, PlacesOnNoMonitorBelongToThePrimaryOne) {
    const auto previous = platform::SetMonitorSource([] {
        return std::vector<platform::Monitor>{
            {.name = "A", .rect = {0, 0, 10, 10}},
            {.name = "B", .rect = {10, 0, 20, 10}, .workArea = {11, 0, 20, 10}, .isPrimary = true}};
    });
    EXPECT_EQ(DMMonitorManager().GetMonitorIndex(RECT{90, 0, 95, 10}), 1u);
    EXPECT_EQ(DMMonitorManager::GetPrimaryWorkArea(), (RECT{11, 0, 20, 10}));
    platform::SetMonitorSource(previous);
}

TEST(DMMonitorManager, KnowsOnlyTheMonitorsOfItsBeginning) {
    const ReplacedMonitors monitors({{1600, 1200}});
    const DMMonitorManager manager;
    EXPECT_THROW(manager.GetMonitor(1), DMException);

    const ReplacedMonitors more({{800, 600}, {1600, 1200}});
    EXPECT_EQ(DMMonitorManager().GetMonitorCount(), 2u);
    EXPECT_EQ(manager.GetMonitorCount(), 1u);
}

TEST(DMMonitorManager, TellsTheUserWhatMonitorsThereAre) {
    const ReplacedMonitors monitors({{1600, 1200}, {1024, 768}});
    test::ScriptedMessageBoxes boxes({platform::IDOK});
    DMMonitorManager::ShowMonitorInformation();
    ASSERT_EQ(boxes.Requests().size(), 1u);
    EXPECT_EQ(boxes.Requests()[0].caption, "System Monitor Information");
    EXPECT_THAT(boxes.Texts()[0],
                testing::HasSubstr("Monitor on display adapter B:\nNr: 1.\nName: B.\nWorkspace: (1600, 0) x (2624, "
                                   "728).\nBits per pixel: 32.\nRefresh rate: 60.\n\n"));
}

TEST(DMMonitorManager, VirtualMonitorsStandFromLeftToRightHoweverTheyArePluggedIn) {
    const auto previous = platform::SetMonitorSource([] {
        return std::vector<platform::Monitor>{{.name = "DP-1", .rect = {10, 0, 20, 10}},
                                              {.name = "DP-2", .rect = {0, 0, 10, 10}}};
    });
    DMMonitorManager manager;
    for (int time = 0; time < 2; ++time)
        manager.CreateDefaultVirtualMonitors(3);
    EXPECT_THAT(manager.GetVirtualMonitors(),
                testing::ElementsAre(DMVirtualMonitor{"Virtual Monitor 0", 1}, DMVirtualMonitor{"Virtual Monitor 1", 0},
                                     DMVirtualMonitor{"Virtual Monitor 2", 0, 2}));
    platform::SetMonitorSource(previous);
}

TEST(DMMonitorManager, NamesOfVirtualMonitorsAreUnique) {
    const ReplacedMonitors monitors({{1600, 1200}, {1600, 1200}});
    DMMonitorManager manager;
    manager.CreateDefaultVirtualMonitors(0);
    manager.AddVirtualMonitor({"Virtual Monitor 1", 0});
    manager.AddVirtualMonitor({"virtual monitor 1", 0});
    EXPECT_THAT(manager.GetVirtualMonitors(),
                testing::ElementsAre(DMVirtualMonitor{"Virtual Monitor 0", 0}, DMVirtualMonitor{"Virtual Monitor 1", 1},
                                     DMVirtualMonitor{"virtual monitor 1", 0}));
    EXPECT_THROW(manager.AddVirtualMonitor({}), DMException);
    EXPECT_THROW(manager.RemoveVirtualMonitor(""), DMException);
    EXPECT_THROW(manager.GetVirtualMonitor(3), DMException);
    EXPECT_FALSE(manager.ReplaceVirtualMonitor("Left", {"Right", 0}));
}
