#include "ImageViewer/Tools/ViewingToolSettings.h"
#include "ImageViewer/ViewingStation.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Support/ScriptedDialogs.h"
#include "Support/Waiting.h"
#include "samples/Header.h"

#include <QLineEdit>
#include <QPushButton>
#include <QStatusBar>
#include <QTest>
#include <QToolTip>
#include <QWheelEvent>

#include <gmock/gmock.h>
#include <numeric>

using namespace testing;

namespace {

// Each pixel has the value side * y + x.
samples::Images MakeTable(int side = 10) {
    return {[=] {
        static const samples::Series series{1, "CT", "Table", UID_CTImageStorage, "CT1"};
        auto dataset = samples::MakeDataset({}, series, 1);
        std::vector<std::uint16_t> pixels(static_cast<std::size_t>(side * side));
        std::iota(pixels.begin(), pixels.end(), std::uint16_t{0});
        samples::PutPixels(*dataset, {side, side}, pixels);
        return dataset;
    }};
}

class ViewingToolCommandsTest : public Test {
protected:
    ~ViewingToolCommandsTest() override { // for all that come later
        Choose(command::WindowLevelTool);
        ChangeViewingToolSettings({});
    }

    DMFrameView& View() { return station.GetView(); }
    DMPresentationStateManager& State() { return View().GetState(); }
    void Choose(unsigned id) { EXPECT_TRUE(View().OnCmdMsg(id, 0, {})); }
    bool IsChosen(unsigned id) { return platform::GetCommandState(View(), id).checked.value_or(false); }
    QPoint FindPlace(POINT pixel) { // of its middle, in the window
        const PointF place = State().GetTransformation().ImageToDisplay(
            {static_cast<float>(pixel.x) + 0.5F, static_cast<float>(pixel.y) + 0.5F});
        return {static_cast<int>(place.x) + 2, static_cast<int>(place.y) + 2};
    }
    QColor GetColor(QPoint place) { return View().grab().toImage().pixelColor(place); }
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

TEST_F(ViewingToolCommandsTest, TellsWhatLiesInARectangleOrEllipse) {
    station.Show(MakeTable());
    const auto getResult = [&](POINT from, POINT to) {
        Drag(FindPlace(from), FindPlace(to) - FindPlace(from));
        return station.window->statusBar()->currentMessage();
    };
    Choose(command::RectangleStatistics);
    EXPECT_EQ(getResult({2, 1}, {4, 3}), "Min 12 Max 34 Mean 23");
    EXPECT_EQ(getResult({4, 3}, {2, 1}), "Min 12 Max 34 Mean 23");
    EXPECT_EQ(getResult({2, 1}, {2, 1}), "") << "a click";
    Choose(command::EllipseStatistics);
    EXPECT_EQ(getResult({2, 1}, {4, 3}), "Min 13 Max 33 Mean 23") << "without the corners";
    Choose(command::RectangleStatistics);
    Drag(FindPlace({8, 8}), {1000, 1000});
    EXPECT_EQ(station.window->statusBar()->currentMessage(), "Min 88 Max 99 Mean 93") << "what lies in the image";
    View().ShowDisplaySet(nullptr);
    EXPECT_EQ(station.window->statusBar()->currentMessage(), "") << "when another one may be shown";
}

TEST_F(ViewingToolCommandsTest, TellsTheValueUnderTheMouse) {
    station.Show(MakeTable());
    Choose(command::PixelValue);
    QTest::mouseMove(&View(), FindPlace({3, 7}));
    EXPECT_EQ(QToolTip::text(), "(3, 7) = 73");
    Choose(command::PixelValue);
    EXPECT_TRUE(test::ProcessEventsUntil([] { return !QToolTip::isVisible(); }));
}

TEST_F(ViewingToolCommandsTest, TheShutterLeavesASquareAroundTheMouse) {
    station.Show(MakeTable());
    const QPoint pixel = FindPlace({9, 9}), middle = FindPlace({5, 5});
    const QColor original = GetColor(pixel);
    ASSERT_NE(original, Qt::black);
    ChangeViewingToolSettings({.shutterSize = 100});
    Choose(command::ViewingShutter);
    QTest::mouseMove(&View(), middle);
    EXPECT_NE(GetColor(middle), Qt::black);
    EXPECT_NE(GetColor(middle + QPoint(48, 48)), Qt::black);
    EXPECT_EQ(GetColor(middle + QPoint(52, 0)), Qt::black);
    EXPECT_EQ(GetColor(pixel), Qt::black);
    QEvent leave(QEvent::Leave);
    QApplication::sendEvent(&View(), &leave);
    EXPECT_EQ(GetColor(pixel), original);
    Choose(command::ViewingShutter);
    QTest::mouseMove(&View(), middle);
    EXPECT_EQ(GetColor(pixel), original);
}

TEST_F(ViewingToolCommandsTest, SettingsAreCheckedAndKept) {
    station.Show(MakeTable());
    const test::ScriptedDialogs user({[](platform::Dialog& dialog) {
        auto& size = *dialog.Control<QLineEdit>(6272);
        auto& ok = *dialog.Control<QPushButton>(platform::IDOK);
        size.setText("49");
        ok.click();
        EXPECT_EQ(test::GetFieldNote(dialog), "Please enter a whole number between 50 and 1000.");
        size.setText("100");
        ok.click();
    }});
    Choose(command::ViewingToolSettings);
    Choose(command::ViewingShutter);
    LoadFrameViewToolSettings();
    EXPECT_EQ(GetViewingToolSettings().shutterSize, 100);
    EXPECT_TRUE(IsChosen(command::ViewingShutter));
    Choose(command::ViewingShutter);
    LoadFrameViewToolSettings();
    EXPECT_FALSE(IsChosen(command::ViewingShutter));
}

TEST_F(ViewingToolCommandsTest, AGlassMagnifiesWhatIsUnderTheMouse) {
    station.Show(MakeTable());
    View().SetZoom(10);
    const QImage original = View().grab().toImage();
    const QPoint middle = FindPlace({5, 5});
    const auto getGray = [](const QImage& picture, QPoint place) { return qGray(picture.pixel(place)); };
    Choose(command::Magnifier);
    EXPECT_FALSE(IsChosen(command::WindowLevelTool));
    QTest::mousePress(&View(), Qt::LeftButton, {}, FindPlace({2, 2}));
    QTest::mouseMove(&View(), middle);
    const QImage magnified = View().grab().toImage();
    for (const QPoint distance : {QPoint(0, 0), QPoint(20, 0), QPoint(-40, 20)})
        EXPECT_NEAR(getGray(magnified, middle + distance), getGray(original, middle + distance / 2), 3);
    QTest::mouseRelease(&View(), Qt::LeftButton, {}, middle);
    EXPECT_EQ(View().grab().toImage(), original);

    Choose(command::WindowLevelTool);
    EXPECT_FALSE(IsChosen(command::Magnifier));
}

TEST_F(ViewingToolCommandsTest, TheLightBoxShowsMoreContrastAtTheMouse) {
    station.Show(MakeTable());
    const QPoint middle = FindPlace({5, 5}), next = FindPlace({5, 6});
    // A value more is 5 shades of gray more.
    const auto getStep = [&] { return GetColor(next).red() - GetColor(middle).red(); };
    const int step = getStep();
    ASSERT_GT(step, 0);
    Choose(command::LightBox);
    QTest::mousePress(&View(), Qt::LeftButton, {}, middle);
    EXPECT_NEAR(getStep(), 2 * step, 5);
    EXPECT_NEAR(GetColor(middle).red(), 128, 5);
    QTest::mouseRelease(&View(), Qt::LeftButton, {}, middle);
    EXPECT_EQ(getStep(), step);
}

// Where it has no room on all sides of the mouse, such as at the chest wall of a mammogram
TEST_F(ViewingToolCommandsTest, AtTheEdgeTheLightBoxShowsEverythingInItsPlace) {
    station.Show(MakeTable(40));
    View().SetZoom(32); // so the picture fills the viewport
    View().ChangeWindowLevel(800, 1600);
    ChangeViewingToolSettings({.lightBoxWidth = 1600, .lightBoxCentre = 800});
    const std::array places{QPoint(12, 12), QPoint(80, 12), QPoint(12, 80), QPoint(80, 80)};
    const auto getShades = [&] {
        std::vector<double> shades;
        std::ranges::transform(places, std::back_inserter(shades), [this](QPoint at) { return GetColor(at).red(); });
        return shades;
    };
    const auto shades = getShades();
    Choose(command::LightBox);
    QTest::mousePress(&View(), Qt::LeftButton, {}, places.front());
    constexpr double smoothing = 4; // a row of 32 pixels is 6 shades brighter than the one above it
    EXPECT_THAT(getShades(), Pointwise(DoubleNear(smoothing), shades));
    QTest::mouseRelease(&View(), Qt::LeftButton, {}, places.front());
}
