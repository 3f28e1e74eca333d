#include "Platform/Windows/Monitors.h"

#include "Platform/Drawing/Drawing.h"
#include "Platform/Windows/WindowPlacement.h"
#include "Support/Waiting.h"

#include <QWidget>

#include <gtest/gtest.h>

using namespace platform;

namespace {

class MonitorsTest : public testing::Test {
protected:
    ~MonitorsTest() override { SetMonitorSource(nullptr); }

    static void Use(std::vector<Monitor> monitors) {
        SetMonitorSource([monitors = std::move(monitors)] { return monitors; });
    }

    static std::string NameOf(const std::optional<Monitor>& monitor) { return monitor ? monitor->name : "none"; }

    const std::vector<Monitor> four{
        {.name = "A", .rect = {0, 0, 1600, 1200}},
        {.name = "B", .rect = {1600, 0, 3200, 1200}, .isPrimary = true},
        {.name = "C", .rect = {3200, 0, 5248, 2560}},
        {.name = "D", .rect = {5248, 0, 7296, 2560}},
    };
};

} // namespace

TEST_F(MonitorsTest, TheDesktopsMonitorsAreListedByName) {
    const auto monitors = GetMonitors();
    ASSERT_EQ(monitors.size(), 2u);
    EXPECT_EQ(monitors[0].name, "DISPLAY1");
    EXPECT_TRUE(monitors[0].isPrimary);
    EXPECT_EQ(monitors[1].name, "DISPLAY2");
    EXPECT_EQ(monitors[1].rect, (RECT{1600, 0, 2880, 1024}));
    EXPECT_EQ(monitors[1].pixels, (SIZE{1280, 1024}));
    EXPECT_EQ(monitors[1].bitsPerPixel, 32);
    EXPECT_EQ(monitors[1].refreshRate, 60);
    EXPECT_EQ(monitors, GetMonitors());
}

TEST_F(MonitorsTest, AProjectorThatMirrorsAMonitorIsNone) {
    Use({{.name = "A", .rect = {0, 0, 1600, 1200}},
         {.name = "B", .rect = {1600, 0, 3200, 1200}},
         {.name = "C", .rect = {0, 0, 1600, 1200}, .isPrimary = true}});
    const auto monitors = GetMonitors();
    ASSERT_EQ(monitors.size(), 2u);
    EXPECT_EQ(monitors[1].name, "B");
    EXPECT_EQ(NameOf(MonitorFromWindow(nullptr, MonitorDefault::Primary)), "A");
}

TEST_F(MonitorsTest, ARectangleLiesWhereMostOfItIsShown) {
    Use(four);
    EXPECT_EQ(NameOf(MonitorFromRect({1000, 0, 1700, 500}, MonitorDefault::None)), "A");
    EXPECT_EQ(NameOf(MonitorFromRect({1500, 0, 2200, 500}, MonitorDefault::None)), "B");
    EXPECT_EQ(NameOf(MonitorFromRect({1599, 0, 1600, 1}, MonitorDefault::None)), "A");
    EXPECT_EQ(NameOf(MonitorFromRect({1600, 0, 1601, 1}, MonitorDefault::None)), "B");
}

TEST_F(MonitorsTest, PlacesOutsideAllMonitorsFallBackAsAskedFor) {
    Use(four);
    const RECT belowD{6000, 9000, 6001, 9001};
    EXPECT_EQ(NameOf(MonitorFromRect(belowD, MonitorDefault::None)), "none");
    EXPECT_EQ(NameOf(MonitorFromRect(belowD, MonitorDefault::Primary)), "B");
    EXPECT_EQ(NameOf(MonitorFromRect(belowD, MonitorDefault::Nearest)), "D");
    EXPECT_EQ(NameOf(MonitorFromWindow(nullptr, MonitorDefault::None)), "none");
    EXPECT_EQ(NameOf(MonitorFromWindow(nullptr, MonitorDefault::Primary)), "B");

    Use({});
    EXPECT_EQ(NameOf(MonitorFromRect(belowD, MonitorDefault::Nearest)), "none");
}

TEST_F(MonitorsTest, WindowsComeBackToTheirPlaceAndState) {
    QWidget window;
    SetWindowPlacement(window, {SW_SHOWNORMAL, {1700, 100, 2100, 400}});
    EXPECT_TRUE(window.isVisible());
    EXPECT_EQ(NameOf(MonitorFromWindow(&window, MonitorDefault::None)), "DISPLAY2");
    const WindowPlacement normal = GetWindowPlacement(window);

    ShowWindow(window, SW_SHOWMAXIMIZED);
    const WindowPlacement maximized = GetWindowPlacement(window);
    EXPECT_EQ(maximized.showCommand, SW_SHOWMAXIMIZED);
    EXPECT_EQ(maximized.normalPosition, normal.normalPosition);

    QWidget next;
    SetWindowPlacement(next, maximized);
    EXPECT_TRUE(next.isMaximized());
    ShowWindow(next, SW_RESTORE);
    EXPECT_EQ(GetWindowPlacement(next).showCommand, SW_SHOWNORMAL);
    SetWindowPlacement(next, {SW_HIDE, normal.normalPosition});
    EXPECT_FALSE(next.isVisible());
}

TEST_F(MonitorsTest, AWindowOfALargerMonitorIsMaximisedWhereMostOfItWas) {
    Monitor left = GetMonitors()[0], right = left;
    left.rect = left.workArea = {0, 0, 1000, 1200};
    right.rect = right.workArea = {1000, 0, 2100, 1200};
    right.name = "DISPLAY2";
    Use({left, right});
    QWidget window;
    SetWindowPlacement(window, {SW_SHOWMAXIMIZED, {0, 0, 1600, 1200}});
    EXPECT_EQ(GetWindowPlacement(window).normalPosition, left.workArea);
}

TEST_F(MonitorsTest, TheFrameOfAPlacedWindowStaysInTheWorkArea) {
    QWidget window;
    const RECT workArea = GetMonitors()[0].workArea;
    SetWindowPlacement(window, {SW_SHOWNORMAL, workArea});
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return ToRect(window.frameGeometry()) == workArea; }));
    EXPECT_NE(window.frameGeometry(), window.geometry());
}
