#include "ImageViewer/Commands/MovieRate.h"
#include "ImageViewer/ViewingStation.h"
#include "ImageViewer/Views/DMRoiFrameView.h"
#include "ImageViewer/Views/ShownFrame.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Looks/DMFrameViewSetting.h"
#include "StudyDataModel/Looks/DMNavigationConfiguration.h"
#include "Support/Waiting.h"

#include <QTest>
#include <QWheelEvent>

#include <gmock/gmock.h>

using namespace testing;

namespace {

class NavigationCommandsTest : public Test {
protected:
    void Command(unsigned id, int view = 0) { EXPECT_TRUE(station.GetView(view).OnCmdMsg(id, 0, {})); }
    bool IsEnabled(unsigned id) { return platform::GetCommandState(station.GetView(), id).enabled; }
    void TurnWheel(int delta, Qt::KeyboardModifiers modifiers = {}) {
        QWheelEvent event({50, 50}, station.GetView().mapToGlobal(QPointF(50, 50)), {}, {0, delta}, {}, modifiers,
                          Qt::NoScrollPhase, false);
        QApplication::sendEvent(&station.GetView(), &event);
    }
    // Where in its series each viewport is
    std::vector<std::size_t> GetPlaces() {
        std::vector<std::size_t> places;
        for (auto* view : station.window->findChildren<DMFrameView*>())
            places.push_back(view->GetFrameList().GetCurrentIndex());
        return places;
    }
    static void PlayFast() {
        DMFrameViewSetting setting;
        setting.movieFrameDelay = 20;
        setting.Write();
    }
    const DMDicomTreeElement* GetStudy() { return station.GetView().GetCurrentImage()->GetAncestor(level::Study); }

    ViewingStation station;
};

} // namespace

TEST_F(NavigationCommandsTest, TheWheelStepsThroughTheImages) {
    station.Show(CtSlices(30));
    const struct {
        std::vector<int> turns; // away from the user is positive
        Qt::KeyboardModifiers modifiers;
        std::size_t place;
    } cases[] = {{{-120}, {}, 1},     {{-120, -240}, {}, 4}, {{120}, {}, 3},
                 {{-50, -50}, {}, 3}, {{-20, -60}, {}, 4},   {{-120}, Qt::ShiftModifier, 14},
                 {{2400}, {}, 0},     {{120}, {}, 0},        {{-12000}, {}, 29}};
    for (const auto& [turns, modifiers, place] : cases) {
        for (const int turn : turns)
            TurnWheel(turn, modifiers);
        EXPECT_THAT(GetPlaces(), ElementsAre(place)) << turns.front();
    }
}

// Where the user wants it, the last image of a study is followed by the first one of the next older study.
TEST_F(NavigationCommandsTest, StepsOnIntoOlderStudies) {
    station.Show(Join(CtSlices(3, 1, "20200101"), CtSlices(4, 2, "20240101")));
    const auto* const newest = GetStudy();
    Command(command::LastImage);
    Command(command::NextImage);
    EXPECT_EQ(GetStudy(), newest);

    station.document.GetSettings().SetNavigationConfiguration(DMNavigationConfiguration({"CT"}));
    Command(command::NextImage);
    EXPECT_NE(GetStudy(), newest);
    EXPECT_THAT(GetPlaces(), ElementsAre(0));
    Command(command::LastImage);
    Command(command::NextImage);
    EXPECT_THAT(GetPlaces(), ElementsAre(2)) << "there is nothing older";
    Command(command::FirstImage);
    Command(command::PreviousImage);
    EXPECT_EQ(GetStudy(), newest);
    EXPECT_THAT(GetPlaces(), ElementsAre(3));
}

TEST_F(NavigationCommandsTest, ASeriesGoesOnWhereItWasLeft) {
    station.Show(CtSlices(4));
    EXPECT_FALSE(IsEnabled(command::NextSeries));
    station.AddImages(CtSlices(3, 2, "20200101"));
    station.Hang();
    station.ReceiveAll();
    const auto* const newest = GetStudy();
    Command(command::NextImage);
    Command(command::NextSeries);
    EXPECT_NE(GetStudy(), newest);
    EXPECT_THAT(GetPlaces(), ElementsAre(0));
    Command(command::NextSeries);
    EXPECT_NE(GetStudy(), newest);
    Command(command::PreviousSeries);
    EXPECT_EQ(GetStudy(), newest);
    EXPECT_THAT(GetPlaces(), ElementsAre(1));
}

TEST_F(NavigationCommandsTest, WhatViewportsLeaveOutIsFoundByGoingOn) {
    const auto images = station.Show(samples::CtThorax({.matrix = 32, .images = 5})); // the first one is a localizer
    const auto getImage = [&] { return station.GetView().GetCurrentImage(); };
    ASSERT_NE(getImage(), images.front());
    Command(command::NextSeries);
    EXPECT_EQ(getImage(), images.front());
}

TEST_F(NavigationCommandsTest, WhatIsSeenInAnotherViewportIsPassedOver) {
    const auto images = station.Show(
        Join(CtSlices(1, 1, "20240311"), Join(CtSlices(1, 2, "20230311"), CtSlices(1, 3, "20220311"))), 1, 2);
    const auto getImage = [&] { return station.GetView().GetCurrentImage(); };
    Command(command::NextSeries);
    EXPECT_EQ(getImage(), images[2]);
    Command(command::PreviousSeries);
    EXPECT_EQ(getImage(), images[0]);
    station.window->OnCmdMsg(command::EnlargeViewport, 0, {});
    Command(command::NextSeries);
    EXPECT_EQ(getImage(), images[1]) << "which is hidden then";
}

TEST_F(NavigationCommandsTest, AfterTheLastSeriesComesWhatNobodyHasSeen) {
    const auto images =
        station.Show(Join(CtSlices(1, 1, "20240311"), Join(CtSlices(1, 2, "20230311"), CtSlices(1, 3, "20220311"))));
    const auto getImage = [&] { return station.GetView().GetCurrentImage(); };
    station.GetView().ShowDisplaySet(
        station.document.GetDisplaySets().GetDisplaySets(DMDisplaySetManager::Reports::Excluded).at(1));
    ASSERT_EQ(getImage(), images[1]);
    station.document.SetImagesShown(true);
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    for (const int next : {2, 0, 1, 2, 2}) {
        Command(command::NextSeries);
        EXPECT_EQ(getImage(), images[static_cast<std::size_t>(next)]) << next;
    }
}

TEST_F(NavigationCommandsTest, AnEmptyViewportCanShowAnySeries) {
    station.Show(CtSlices(4), 1, 2);
    DMFrameView& empty = station.GetView(1);
    ASSERT_FALSE(empty.GetCurrentImage());
    EXPECT_FALSE(IsEnabled(command::NextSeries)) << "in the other one, which shows it";
    EXPECT_TRUE(platform::GetCommandState(empty, command::NextSeries).enabled);
    empty.OnCmdMsg(command::NextSeries, 0, {});
    EXPECT_TRUE(empty.GetCurrentImage());
}

TEST_F(NavigationCommandsTest, LinkedViewportsDoTheSame) {
    station.Show(Join(CtSlices(10), Join(CtSlices(10, 2), samples::MrBrain({.number = 3, .matrix = 64, .images = 1}))),
                 1, 3);
    DMFrameView &first = station.GetView(0), &second = station.GetView(1), &mr = station.GetView(2);
    first.StepBy(2);
    second.StepBy(8);
    ASSERT_THAT(GetPlaces(), ElementsAre(2, 8, 0));
    const DMWindowLevel ctWindow = first.GetState().GetWindowLevel(), mrWindow = mr.GetState().GetWindowLevel();
    const float zoom = second.GetState().GetZoomFactor();
    const POINT finding{30, 40};
    const auto getUnder = [&](POINT point) { return second.GetState().ToImagePoint(point); };
    const POINT under = getUnder(finding);

    Command(command::LinkViewports);
    first.StepBy(3);
    EXPECT_THAT(GetPlaces(), ElementsAre(5, 9, 0));
    first.StepBy(-3);
    EXPECT_THAT(GetPlaces(), ElementsAre(2, 8, 0));
    first.ZoomAbout(2, finding);
    EXPECT_NEAR(getUnder(finding).x, under.x, 1);
    EXPECT_NEAR(getUnder(finding).y, under.y, 1);
    EXPECT_FLOAT_EQ(second.GetState().GetZoomFactor(), 2 * zoom);
    first.PanBy({-20, 0});
    EXPECT_GT(getUnder(finding).x, under.x);
    Command(command::FitToWindow);
    EXPECT_TRUE(second.GetState().IsFitToWindow());
    Command(command::FirstWindowLevelPreset + 1);
    EXPECT_FALSE(first.GetState().GetWindowLevel() == ctWindow);
    EXPECT_EQ(second.GetState().GetWindowLevel(), first.GetState().GetWindowLevel());
    EXPECT_EQ(mr.GetState().GetWindowLevel(), mrWindow);

    Command(command::LinkViewports, 1);
    first.StepBy(1);
    EXPECT_THAT(GetPlaces(), ElementsAre(3, 8, 0));
}

// Or the front of a bone scan would become its back, and a finding change sides.
TEST_F(NavigationCommandsTest, LinkedViewsFromSeveralSidesFollowOnlyTheirLike) {
    const auto boneScan = [](int number) {
        auto images = samples::Ultrasound({.number = number, .matrix = 64, .images = 2});
        images.front() = [makeOriginal = images.front()] {
            auto image = makeOriginal();
            image->putAndInsertString(DCM_Modality, "NM");
            return image;
        };
        return images;
    };
    const auto radiographs = [](int number) {
        return InSeries("1." + std::to_string(number), samples::CrThorax({.number = number, .matrix = 64}));
    };
    station.Show(Join(Join(CtSlices(10), Join(boneScan(2), boneScan(3))), Join(radiographs(4), radiographs(5))), 1, 5);
    const auto getModalities = [this] {
        std::string modalities;
        for (int view = 0; view < 5; ++view)
            modalities += station.GetView(view).GetCurrentImage()->GetAttributeValue(tag::Modality).value() + " ";
        return modalities;
    };
    ASSERT_EQ(getModalities(), "CT NM NM CR CR ");
    Command(command::LinkViewports);
    TurnWheel(-120);
    EXPECT_THAT(GetPlaces(), ElementsAre(1, 0, 0, 0, 0));
    station.GetView(1).StepBy(1);
    EXPECT_THAT(GetPlaces(), ElementsAre(1, 1, 1, 0, 0));
    station.GetView(3).StepBy(1);
    EXPECT_THAT(GetPlaces(), ElementsAre(1, 1, 1, 1, 1));
    Command(command::LinkViewports);
}

TEST_F(NavigationCommandsTest, PairedBreastsMoveAsInAMirror) {
    station.Show(samples::Mammography({.matrix = 256}), 1, 2);
    DMFrameView &right = station.GetView(0), &left = station.GetView(1);
    const auto getPlace = [](DMFrameView& view) { return view.GetState().GetTransformation().GetTranslation(); };
    const PointF rightPlace = getPlace(right), leftPlace = getPlace(left);
    right.PanBy({5, 0});
    EXPECT_EQ(getPlace(left), leftPlace);
    right.PanBy({-5, 0});

    Command(command::PairedMode);
    right.PanBy({20, 10});
    EXPECT_EQ(getPlace(right), (PointF{rightPlace.x + 20, rightPlace.y + 10}));
    EXPECT_EQ(getPlace(left), (PointF{leftPlace.x - 20, leftPlace.y + 10}));

    const int width = right.GetPixelManager().GetViewportSize().cx;
    const POINT nipple{30, 200}, otherNipple{width - 30, 200};
    const POINT under = left.GetState().ToOverlayPoint(otherNipple);
    right.ZoomAbout(2, nipple);
    EXPECT_NEAR(left.GetState().ToOverlayPoint(otherNipple).x, under.x, 1);

    Command(command::PairedMode);
    Command(command::LinkViewports);
    right.ZoomAbout(0.5F, nipple);
    EXPECT_NEAR(left.GetState().ToOverlayPoint(otherNipple).x, under.x, 1) << "linked ones, too";
    Command(command::LinkViewports);
    Command(command::PairedMode);

    const auto countGlasses = [&] {
        int count = 0;
        for (const auto* view : {&right, &left})
            for (const auto* child : view->children())
                count += dynamic_cast<const DMRoiFrameView*>(child) != nullptr;
        return count;
    };
    Command(command::Magnifier);
    QTest::mousePress(&right, Qt::LeftButton, {}, {100, 100});
    EXPECT_EQ(countGlasses(), 2);
    QTest::mouseRelease(&right, Qt::LeftButton, {}, {100, 100});
    EXPECT_EQ(countGlasses(), 0);
    Command(command::Magnifier);
    Command(command::PairedMode);
}

TEST_F(NavigationCommandsTest, PairedBreastsMoveAsTheyAreShown) {
    station.Show(samples::Mammography({.matrix = 256}), 1, 2);
    DMFrameView &right = station.GetView(0), &left = station.GetView(1);
    const auto getX = [&] { return left.GetState().GetTransformation().GetTranslation().x; };
    Command(command::PairedMode);
    for (const float travel : {20, -20}) {
        EXPECT_TRUE(left.OnCmdMsg(command::Mirror, 0, {}));
        const float x = getX();
        right.PanBy({20, 0});
        EXPECT_EQ(getX(), x + travel);
    }
    Command(command::PairedMode);
}

TEST_F(NavigationCommandsTest, AMovieGoesRoundUntilTheUserDoesSomethingElse) {
    PlayFast();
    station.Show(CtSlices(2));
    EXPECT_FALSE(IsEnabled(command::StopMovie));
    const auto click = [&] { QTest::mouseClick(&station.GetView(), Qt::LeftButton); };
    const std::function<void()> stops[] = {[&] { Command(command::StopMovie); }, [&] { Command(command::NextImage); },
                                           click, [&] { ShownFrame aboutToBePrinted(station.GetView()); },
                                           [&] {
                                               Command(command::MeasureLength);
                                               click();
                                           }};
    for (const auto& stop : stops) {
        Command(command::FirstImage);
        Command(command::StartMovie);
        EXPECT_FALSE(IsEnabled(command::StartMovie));
        for (const std::size_t place : {1, 0, 1, 0})
            EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetPlaces().front() == place; }));
        stop();
        EXPECT_TRUE(IsEnabled(command::StartMovie));
    }
}

TEST_F(NavigationCommandsTest, AMovieBeginsAsFastAsItWasTaken) {
    constexpr DWORD chosen = 100;
    const auto start = [&](const samples::Images& images) {
        station.Show(images);
        Command(command::StartMovie);
        return MovieRate::Get().GetDelay();
    };
    MovieRate::Get().ChooseDelay(chosen);
    EXPECT_EQ(start(samples::Angiography({.matrix = 32})), 67) << "15 images per second";
    EXPECT_EQ(start(CtSlices(2, 2, "20250311")), chosen);
    EXPECT_EQ(start(samples::Angiography({.number = 3, .date = "20260311", .matrix = 32})), 67);
    MovieRate::Get().ChooseDelay(chosen);
    Command(command::StopMovie);
    Command(command::StartMovie);
    EXPECT_EQ(MovieRate::Get().GetDelay(), chosen) << "for this movie";
}

TEST_F(NavigationCommandsTest, AMovieMayTellItsSpeedByTheTimesOfItsFramesOrByTheHeartbeat) {
    constexpr DWORD chosen = 100;
    MovieRate::Get().ChooseDelay(chosen);
    const struct {
        std::vector<std::pair<DcmTagKey, const char*>> values;
        DWORD delay;
    } cases[] = {{{{DCM_FrameTimeVector, "0\\40\\60\\80"}}, 60},
                 {{{DCM_FrameTimeVector, "0"}}, chosen},
                 {{{DCM_CardiacNumberOfImages, "25"}, {DCM_NominalInterval, "1000"}}, 40},
                 {{{DCM_CardiacNumberOfImages, "1"}, {DCM_NominalInterval, "1000"}}, chosen},
                 {{{DCM_CardiacNumberOfImages, "25"}}, chosen}};
    int examination = 0;
    for (const auto& [values, delay] : cases) {
        ++examination;
        auto images = CtSlices(2, examination, std::to_string(20250300 + examination)); // the newest one is shown
        for (auto& make : images)
            make = [values = values, makeOriginal = make] {
                auto image = makeOriginal();
                for (const auto& [tag, value] : values)
                    image->putAndInsertString(tag, value);
                return image;
            };
        station.Show(images);
        Command(command::StartMovie);
        EXPECT_EQ(MovieRate::Get().GetDelay(), delay) << values.front().second;
    }
}

TEST_F(NavigationCommandsTest, AViewportMayBeginWithAMovie) {
    DMHangingProtocolMonitorViewPort viewPort;
    viewPort.mViewPortPresentationState.SetAnimationMode(true);
    station.AddImages(CtSlices(3));
    station.Hang({{{true, 1, 1, true, {viewPort}}}, "Movie"});
    station.ReceiveAll();
    EXPECT_TRUE(IsEnabled(command::StartMovie));
    PlayFast();
    station.document.UpdateAllViews(nullptr, hint::ImagesReady);
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return GetPlaces().front() == 2; }));
}

TEST_F(NavigationCommandsTest, TheNavigatorLeadsToAnyImage) {
    station.Show(CtSlices(10));
    DMFrameView& view = station.GetView();
    const QPoint inBar(view.width() - 4, view.height() / 2);
    Command(command::ShowNavigator);
    QTest::mousePress(&view, Qt::LeftButton, {}, inBar);
    EXPECT_THAT(GetPlaces(), ElementsAre(5));
    QTest::mouseMove(&view, {0, view.height() + 50});
    EXPECT_THAT(GetPlaces(), ElementsAre(9));
    QTest::mouseRelease(&view, Qt::LeftButton);
    const auto isBarSeen = [&] { return view.grab().toImage().pixelColor(inBar).value() > 0; };
    EXPECT_TRUE(isBarSeen());
    Command(command::ShowNavigator);
    EXPECT_FALSE(isBarSeen());
}
