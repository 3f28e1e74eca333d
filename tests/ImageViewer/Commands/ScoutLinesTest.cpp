#include "ImageViewer/ViewingStation.h"
#include "ImageViewer/Views/LinkedViews.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMScoutLinesOverlay.h"
#include "Support/Waiting.h"

#include <QTest>
#include <QWheelEvent>

#include <gtest/gtest.h>
#include <set>

namespace {

DMHangingProtocolMonitorViewPort MakeViewPort(std::vector<std::string> planes, bool isScout) {
    const DMCriterium plane(tag::ImagePlane, CriteriumOperator::IsEqual, std::move(planes));
    DMHangingProtocolMonitorViewPort viewPort(DMCriteriumCollection("Plane", {plane}));
    viewPort.mViewPortPresentationState.ShowOverlay(OverlayType::ScoutLines, isScout);
    return viewPort;
}

} // namespace

TEST(ScoutLines, LocalizerAndSlicesLeadEachOther) {
    ViewingStation station;
    station.AddImages(samples::CtThorax({.matrix = 64, .images = 8}));
    auto brighter = MakeViewPort({"CORONAL"}, true);
    brighter.mViewPortPresentationState.SetWindowLevel(0, 500);
    station.Hang({{DMHangingProtocolMonitor(
                      true, 1, 3, true,
                      {MakeViewPort({"CORONAL", "SAGITTAL"}, true), MakeViewPort({"AXIAL"}, false), brighter})},
                  "Scout lines"});
    station.ReceiveAll();
    DMFrameView &localizer = station.GetView(0), &slices = station.GetView(1);
    const auto* const lines =
        dynamic_cast<DMScoutLinesOverlay*>(localizer.GetState().GetOverlay(OverlayType::ScoutLines));
    ASSERT_TRUE(lines);
    EXPECT_EQ(lines->GetAnnotationCount(), slices.GetFrameList().GetFrameCount());
    const auto* const first = lines->GetCurrentScoutLine();
    ASSERT_TRUE(first);
    EXPECT_EQ(first->GetSlice(), slices.GetState().GetFrame());
    EXPECT_NE(first->GetColor(), lines->FindScoutLine(*slices.GetFrameList().GetLastFrame())->GetColor());

    slices.StepBy(3);
    ASSERT_TRUE(lines->GetCurrentScoutLine());
    EXPECT_EQ(lines->GetCurrentScoutLine()->GetSlice(), slices.GetState().GetFrame());

    const auto* const last = lines->FindScoutLine(*slices.GetFrameList().GetLastFrame());
    const RECT place = last->GetBoundingRect();
    const POINT middle = localizer.GetState().GetTransformationWithoutAspectRatio().ImageToDisplayPoint(
        {(place.left + place.right) / 2, (place.top + place.bottom) / 2});
    const QPoint onLine(middle.x + 2, middle.y + 2);
    QTest::mouseClick(&localizer, Qt::LeftButton, {}, onLine);
    EXPECT_EQ(last->GetSlice(), slices.GetState().GetFrame());
    const auto* const otherLines =
        dynamic_cast<DMScoutLinesOverlay*>(station.GetView(2).GetState().GetOverlay(OverlayType::ScoutLines));
    ASSERT_TRUE(otherLines && otherLines->GetCurrentScoutLine());
    EXPECT_EQ(otherLines->GetCurrentScoutLine()->GetSlice(), last->GetSlice()) << "on the other localizer, too";

    slices.StepBy(-1);
    localizer.OnCmdMsg(command::MeasureLength, 0, {});
    QTest::mouseClick(&localizer, Qt::LeftButton, {}, onLine);
    QTest::mouseClick(&localizer, Qt::LeftButton, {}, onLine + QPoint(50, 0));
    EXPECT_EQ(localizer.GetCurrentImage()->GetAnnotationsOverlay()->GetAnnotationCount(), 1);
    EXPECT_NE(last->GetSlice(), slices.GetState().GetFrame());
}

TEST(ScoutLines, FollowTheSliceAndNotItsNumberWhereTwoViewportsSortASeriesDifferently) {
    ViewingStation station;
    station.AddImages(samples::CtThorax({.matrix = 64, .images = 8}));
    auto lastFirst = MakeViewPort({"AXIAL"}, false);
    lastFirst.mViewPortPresentationState.SetImageSortingData(DMImageSortingData(0));
    lastFirst.mViewPortPresentationState.SetWindowLevel(-500, 1500);
    station.Hang({{DMHangingProtocolMonitor(
                      true, 1, 3, true, {MakeViewPort({"CORONAL"}, true), MakeViewPort({"AXIAL"}, false), lastFirst})},
                  "Scout lines"});
    station.ReceiveAll();
    DMFrameView &slices = station.GetView(1), &sameSlices = station.GetView(2);
    const auto* const lines =
        dynamic_cast<DMScoutLinesOverlay*>(station.GetView(0).GetState().GetOverlay(OverlayType::ScoutLines));
    ASSERT_TRUE(lines);
    for (DMFrameView* const view : {&slices, &sameSlices}) {
        view->StepBy(1);
        EXPECT_EQ(lines->GetCurrentScoutLine()->GetSlice(), view->GetState().GetFrame());
    }
    DMScoutHint moved(slices.GetState().GetFrame());
    station.document.UpdateAllViews(nullptr, hint::ScoutLineMoved, &moved);
    EXPECT_EQ(slices.GetState().GetFrame(), sameSlices.GetState().GetFrame());
}

// Many studies of the brain have no coronal slices.
TEST(ScoutLines, FollowTheViewportInUseAlsoWhereSlicesTookThePlaceOfALocalizer) {
    ViewingStation station;
    station.AddImages(samples::MrBrain({.matrix = 32, .images = 6}));
    station.Hang({{DMHangingProtocolMonitor(true, 1, 3, true,
                                            {MakeViewPort({"CORONAL"}, true), MakeViewPort({"AXIAL"}, false),
                                             MakeViewPort({"SAGITTAL"}, true)})},
                  "Scout lines"});
    station.ReceiveAll();
    for (const int index : {0, 1, 0}) {
        DMFrameView& slices = station.GetView(index);
        station.window->SetActiveView(&slices);
        slices.StepBy(1);
        const auto* const lines =
            dynamic_cast<DMScoutLinesOverlay*>(station.GetView(2).GetState().GetOverlay(OverlayType::ScoutLines));
        ASSERT_TRUE(lines && lines->GetCurrentScoutLine()) << index;
        EXPECT_EQ(lines->GetCurrentScoutLine()->GetSlice(), slices.GetState().GetFrame()) << index;
        EXPECT_FALSE(station.GetView(0).GetState().GetOverlay(OverlayType::ScoutLines));
    }
}

TEST(ScoutLines, FollowTheStackThatWasUsedLastOnAnyMonitor) {
    ViewingStation station;
    station.AddImages(samples::MrBrain({.matrix = 32, .images = 6}));
    const auto axial = MakeViewPort({"AXIAL"}, false), sagittal = MakeViewPort({"SAGITTAL"}, true);
    station.Hang({{DMHangingProtocolMonitor(true, 1, 3, true, {axial, axial, sagittal}),
                   DMHangingProtocolMonitor(true, 1, 1, true, {axial})},
                  "Two monitors"});
    DMImageViewerFrameWnd secondWindow;
    secondWindow.SetMonitorIndex(1);
    secondWindow.SetVirtualMonitor(1);
    secondWindow.LoadFrame(station.document);
    secondWindow.InitialUpdate(true);
    station.ReceiveAll();
    DMFrameView &first = station.GetView(0), &beside = station.GetView(1), &localizer = station.GetView(2),
                &other = *secondWindow.findChild<DMFrameView*>();
    ASSERT_NE(first.GetDisplaySet(), beside.GetDisplaySet());
    const auto showsSliceOf = [&](const DMFrameView& view) {
        const auto* const lines =
            dynamic_cast<DMScoutLinesOverlay*>(localizer.GetState().GetOverlay(OverlayType::ScoutLines));
        return lines && lines->GetCurrentScoutLine() &&
               lines->GetCurrentScoutLine()->GetSlice() == view.GetState().GetFrame();
    };
    const auto click = [](DMFrameView& view) { QTest::mouseClick(&view, Qt::LeftButton, {}, view.rect().center()); };
    const auto turnWheel = [](DMFrameView& view) {
        const QPointF place = view.rect().center();
        QWheelEvent event(place, view.mapToGlobal(place), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(&view, &event);
    };

    station.window->activateWindow();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return station.window->isActiveWindow(); }));
    click(first);
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    EXPECT_TRUE(showsSliceOf(first));
    for (DMFrameView* const scrolled : {&beside, &other}) {
        turnWheel(*scrolled);
        EXPECT_TRUE(showsSliceOf(*scrolled));
        click(first);
        EXPECT_TRUE(showsSliceOf(first)) << "which has had the keys all the time";
    }
    secondWindow.activateWindow();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return showsSliceOf(other); }));
}

TEST(ScoutLines, ALocalizerHasNoneWhileItsOwnSeriesIsOpenedInThePlaceOfTheSlices) {
    ViewingStation station;
    station.AddImages(samples::MrBrain({.matrix = 32, .images = 6}));
    station.Hang({{DMHangingProtocolMonitor(true, 1, 2, true,
                                            {MakeViewPort({"SAGITTAL"}, true), MakeViewPort({"AXIAL"}, false)})},
                  "Scout lines"});
    station.ReceiveAll();
    DMFrameView &localizer = station.GetView(0), &slices = station.GetView(1);
    const auto hasLines = [&] { return localizer.GetState().GetOverlay(OverlayType::ScoutLines) != nullptr; };
    station.window->SetActiveView(&slices);
    ASSERT_TRUE(hasLines());
    for (int step = 0; step < 4; ++step) { // through all series
        slices.OnCmdMsg(command::NextSeries, 0, {});
        EXPECT_EQ(hasLines(), slices.GetDisplaySet() != localizer.GetDisplaySet());
    }
}

TEST(ScoutLines, ALinkedLocalizerStaysWhereItIsWhileALineIsDraggedOnIt) {
    ViewingStation station;
    station.AddImages(samples::MrBrain({.matrix = 32, .images = 6}));
    station.Hang({{DMHangingProtocolMonitor(true, 1, 2, true,
                                            {MakeViewPort({"SAGITTAL"}, true), MakeViewPort({"AXIAL"}, false)})},
                  "Scout lines"});
    station.ReceiveAll();
    DMFrameView &localizer = station.GetView(0), &slices = station.GetView(1);
    localizer.ActivateFrame(1);
    LinkViewports(true);
    DMScoutHint moved(*slices.GetFrameList().GetLastFrame());
    station.document.UpdateAllViews(&localizer, hint::ScoutLineMoved, &moved);
    EXPECT_EQ(slices.GetState().GetFrame(), moved.slice);
    EXPECT_EQ(localizer.GetFrameList().GetCurrentIndex(), 1);
    LinkViewports(false);
}

TEST(ScoutLines, ParallelSlicesHaveNone) {
    constexpr int slicesOfSeries = 4;
    auto slices = samples::MrBrain({.matrix = 32, .images = slicesOfSeries});
    slices.erase(slices.begin(), slices.begin() + slicesOfSeries); // those from the side
    ViewingStation station;
    station.AddImages(slices);
    station.Hang({{DMHangingProtocolMonitor(true, 1, 2, true,
                                            {MakeViewPort({"CORONAL"}, true), MakeViewPort({"AXIAL"}, false)})},
                  "Scout lines"});
    station.ReceiveAll();
    ASSERT_TRUE(station.GetView(0).GetCurrentImage()) << "the room is for another series";
    EXPECT_FALSE(station.GetView(0).GetState().GetOverlay(OverlayType::ScoutLines));
}

TEST(ScoutLines, OfASurveyInSeveralPlanesAreThoseOfTheSliceThatIsShown) {
    const auto images = samples::MrBrain({.matrix = 32, .images = 3});
    ViewingStation station;
    station.AddImages(Join(images, InSeries("1.2.9", images)));
    station.Hang(
        {{DMHangingProtocolMonitor(true, 1, 2, true,
                                   {MakeViewPort({"SAGITTAL"}, true), MakeViewPort({"SAGITTAL", "AXIAL"}, false)})},
         "Scout lines"});
    station.ReceiveAll();
    DMFrameView &localizer = station.GetView(0), &survey = station.GetView(1);
    station.window->SetActiveView(&survey);
    while (survey.GetDisplaySet()->GetFrameCount() < images.size())
        survey.OnCmdMsg(command::NextSeries, 0, {});
    std::set<ImagePlane> planes;
    for (std::size_t index = 0; index < images.size(); ++index) {
        survey.ActivateFrame(index);
        DMImage& image = *survey.GetCurrentImage();
        image.ComputeImagePlane();
        planes.insert(image.GetImagePlane());
        const auto* const lines =
            dynamic_cast<DMScoutLinesOverlay*>(localizer.GetState().GetOverlay(OverlayType::ScoutLines));
        ASSERT_EQ(lines != nullptr, image.GetImagePlane() == ImagePlane::Axial);
        if (lines) {
            EXPECT_EQ(lines->GetCurrentScoutLine()->GetSlice(), survey.GetState().GetFrame());
        }
    }
    EXPECT_EQ(planes.size(), 2);
}
