#include "Platform/Windows/WindowHome.h"

#include "Platform/Drawing/Drawing.h"
#include "Platform/Windows/Monitors.h"

#include <QWidget>

#include <gtest/gtest.h>

using namespace platform;

namespace {

class WindowHomeTest : public testing::Test {
protected:
    WindowHomeTest() { home.PlaceWindow(true); }
    ~WindowHomeTest() override { SetMonitorSource(nullptr); }

    void Connect(std::size_t count) {
        SetMonitorSource([=, this] { return std::vector(both.begin(), both.begin() + count); });
        home.PlaceWindow(true);
    }

    const std::vector<Monitor> both = GetMonitors();
    const RECT place{1700, 100, 2100, 400}; // on the second
    QWidget window;
    WindowHome& home = *new WindowHome(window, {SW_SHOWNORMAL, place});
};

} // namespace

TEST_F(WindowHomeTest, AWindowReturnsToItsMonitorWhenThatIsBack) {
    EXPECT_EQ(ToRect(window.geometry()), place);
    Connect(1);
    EXPECT_TRUE(window.isMaximized());
    EXPECT_EQ(MonitorFromWindow(&window, MonitorDefault::None)->name, both[0].name);
    EXPECT_EQ(home.Get().normalPosition, place) << "also in the next session";
    window.showMinimized();
    window.showMaximized();
    Connect(2);
    EXPECT_EQ(GetWindowPlacement(window), (WindowPlacement{SW_SHOWNORMAL, place}));
}

TEST_F(WindowHomeTest, AWindowThatTheUserHasMovedMeanwhileStaysThere) {
    Connect(1);
    home.Get(); // which does not wait until the desktop has put it there
    const QRect chosen(50, 60, 500, 400);
    window.showNormal();
    window.setGeometry(chosen);
    EXPECT_EQ(ToQRect(home.Get().normalPosition), chosen);
    Connect(2);
    EXPECT_EQ(window.geometry(), chosen);
}
