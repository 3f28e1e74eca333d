#include "ImageViewer/ViewingStation.h"

#include <QTest>
#include <QWheelEvent>

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ViewingToolCommandsTest : public Test {
protected:
    ~ViewingToolCommandsTest() override { Choose(command::WindowLevelTool); } // for all that come later

    DMFrameView& View() { return station.GetView(); }
    DMPresentationStateManager& State() { return View().GetState(); }
    void Choose(unsigned id) { EXPECT_TRUE(View().OnCmdMsg(id, 0, {})); }
    bool IsChosen(unsigned id) { return platform::GetCommandState(View(), id).checked.value_or(false); }
    void Drag(QPoint from, QPoint distance) {
        QTest::mousePress(&View(), Qt::LeftButton, {}, from);
        QTest::mouseMove(&View(), from + distance / 2);
        QTest::mouseMove(&View(), from + distance);
        QTest::mouseRelease(&View(), Qt::LeftButton, {}, from + distance);
    }

    ViewingStation station;
};

} // namespace

TEST_F(ViewingToolCommandsTest, TheLeftButtonDoesWhatIsChosenInAllViewports) {
    station.Show(samples::CtThorax({.matrix = 64, .images = 8}), 1, 2);
    const auto centre = [this] { return State().GetWindowLevel().GetCenter(); };
    const double initialCentre = centre();
    Drag({100, 100}, {0, 40});
    EXPECT_GT(centre(), initialCentre);

    station.GetView(1).OnCmdMsg(command::ZoomTool, 0, {});
    EXPECT_TRUE(IsChosen(command::ZoomTool));
    EXPECT_FALSE(IsChosen(command::WindowLevelTool));
    const float zoom = State().GetZoomFactor();
    const POINT under = State().ToImagePoint({98, 148});
    Drag({100, 150}, {0, -100});
    EXPECT_NEAR(State().GetZoomFactor(), 2 * zoom, 0.01 * zoom);
    EXPECT_EQ(State().ToImagePoint({98, 148}), under);

    Choose(command::PanTool);
    Drag({100, 150}, {20, -30});
    EXPECT_EQ(State().ToImagePoint({118, 118}), under);
}

TEST_F(ViewingToolCommandsTest, ScrollsAnImageForEveryEightPixels) {
    auto slices = samples::CtThorax({.matrix = 64, .images = 8});
    slices.erase(slices.begin()); // the localizer
    station.Show(slices);
    Choose(command::ScrollTool);
    const auto first = View().GetFrameList().GetCurrentIndex();
    Drag({100, 100}, {0, 31});
    EXPECT_EQ(View().GetFrameList().GetCurrentIndex(), first + 3);
    Drag({100, 100}, {0, -16});
    EXPECT_EQ(View().GetFrameList().GetCurrentIndex(), first + 1);
}

TEST_F(ViewingToolCommandsTest, AViewingToolTakesTheButtonFromADrawingTool) {
    station.Show(samples::CrThorax({.matrix = 64}));
    Choose(command::DrawLine);
    EXPECT_EQ(View().cursor().shape(), Qt::CrossCursor);
    Choose(command::PanTool);
    EXPECT_FALSE(IsChosen(command::DrawLine));
    EXPECT_EQ(View().cursor().shape(), Qt::BitmapCursor);
    const POINT under = State().ToImagePoint({98, 98});
    Drag({100, 100}, {10, 10});
    EXPECT_EQ(State().ToImagePoint({108, 108}), under);
}

TEST_F(ViewingToolCommandsTest, CtrlAndTheWheelZoomAboutThePointer) {
    station.Show(samples::CrThorax({.matrix = 64}));
    const float zoom = State().GetZoomFactor();
    const POINT under = State().ToImagePoint({98, 148});
    const QPointF place(100, 150);
    QWheelEvent event(place, View().mapToGlobal(place), {}, {0, 120}, {}, Qt::ControlModifier, Qt::NoScrollPhase,
                      false);
    QApplication::sendEvent(&View(), &event);
    EXPECT_FLOAT_EQ(State().GetZoomFactor(), 1.25F * zoom);
    EXPECT_EQ(State().ToImagePoint({98, 148}), under);
}
