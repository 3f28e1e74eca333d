#include "ImageViewer/Views/DMViewportCompositeView.h"

#include "ImageViewer/ViewingStation.h"
#include "ImageViewer/Views/LinkedViews.h"
#include "LumedraDataModel/ViewPayloads.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Images/DMFrameSelection.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QTest>
#include <QWheelEvent>

#include <gmock/gmock.h>
#include <span>

using namespace testing;

namespace {

class DMViewportCompositeViewTest : public Test {
protected:
    void Show(const samples::Images& images, DMTileMatrix matrix = {2, 2}, int columns = 1) {
        station.AddImages(images);
        std::vector<DMHangingProtocolMonitorViewPort> viewPorts(static_cast<std::size_t>(columns));
        viewPorts.front().tileMatrix = matrix;
        station.Hang({{{true, 1, columns, true, viewPorts}}, "Tiles"});
        station.ReceiveAll();
    }
    DMViewportCompositeView& GetViewport() { return *station.window->findChild<DMViewportCompositeView*>(); }
    std::vector<DMFrameView*> GetTiles() {
        const auto found = GetViewport().findChildren<DMFrameView*>();
        std::vector<DMFrameView*> tiles(found.begin(), found.end());
        std::ranges::sort(tiles, {}, [](auto* tile) { return std::pair(tile->y(), tile->x()); });
        return tiles;
    }
    DMFrameView& GetTile(int index) { return *GetTiles().at(static_cast<std::size_t>(index)); }
    // The numbers of the images in the tiles that show any
    std::vector<int> GetShown() {
        std::vector<int> shown;
        for (auto* const tile : GetTiles())
            if (tile->isVisible())
                shown.push_back(GetViewport().GetFrameList().IndexOf(tile->GetState().GetFrame()) + 1);
        return shown;
    }
    // Over this tile, whether it is empty or not
    void TurnWheel(int notches, int tile = 0) {
        const QPoint place = GetTile(tile).geometry().center();
        QWidget* const below = GetViewport().childAt(place);
        QWidget& receiver = below ? *below : GetViewport();
        const QPointF position = receiver.mapFrom(&GetViewport(), place);
        QWheelEvent event(position, receiver.mapToGlobal(position), {}, {0, -120 * notches}, {}, {}, Qt::NoScrollPhase,
                          false);
        QApplication::sendEvent(&receiver, &event);
    }
    void Command(unsigned id) { EXPECT_TRUE(station.window->OnCmdMsg(id)); }

    // The last images come first. While the user draws a length in the second tile, and then types a text there, four
    // more come each time, which lie before them.
    void DrawWhileImagesCome(const samples::Images& twelve) {
        const test::ScriptedMessageBoxes toldOnce{platform::IDOK}; // that discs store no measurements
        station.TakeImagesFromDisc();
        const auto images = station.AddImages(twelve);
        DMHangingProtocolMonitorViewPort viewPort;
        viewPort.tileMatrix = {2, 2};
        station.Hang({{{true, 1, 1, true, {viewPort}}}, "Tiles"});
        auto next = images.end();
        const auto receiveFour = [&] {
            next -= 4;
            for (DMImage* const image : std::span(next, 4))
                station.Receive(*image);
            QTest::qWait(200);
        };
        const auto draw = [&](unsigned tool, const auto& act) {
            DMFrameView& tile = GetTile(1);
            const auto& drawn = tile.GetCurrentImage()->GetAnnotationsOverlay()->GetAnnotationList();
            const std::size_t before = drawn.size();
            tile.OnCmdMsg(tool, 0, {});
            QTest::mousePress(&tile, Qt::LeftButton, {}, tile.rect().center());
            act();
            QTest::mouseRelease(&tile, Qt::LeftButton, {}, tile.rect().center() + QPoint(50, 50));
            EXPECT_EQ(drawn.size(), before + 1) << tool;
            QTest::qWait(200);
        };
        receiveFour();
        draw(command::MeasureLength, receiveFour);
        const test::ScriptedDialogs user({[&](platform::Dialog& dialog) {
            receiveFour();
            station.document.UpdateAllViews(nullptr, hint::ImagesPlaced);
            QTest::keyClicks(dialog.Control(6208), "Fracture");
            QTest::keyClick(dialog.Control(6208), Qt::Key_Return);
        }});
        draw(command::DrawText, [] {});
    }

    ViewingStation station;
};

} // namespace

TEST_F(DMViewportCompositeViewTest, GoesByRowsPagesAndImages) {
    Show(CtSlices(6));
    EXPECT_THAT(GetShown(), ElementsAre(1, 2, 3, 4));
    const auto press = [this](int key) { QTest::keyClick(&GetTile(0), static_cast<Qt::Key>(key)); };
    const struct {
        const char* action;
        std::function<void()> act;
        std::vector<int> shown;
    } steps[] = {
        {"page on", [&] { press(Qt::Key_PageDown); }, {5, 6}},
        {"there is no other page", [&] { press(Qt::Key_PageDown); }, {5, 6}},
        {"the next image is seen already", [&] { Command(command::NextImage); }, {5, 6}},
        {"a row back, with the pointer over an empty tile", [&] { TurnWheel(-1, 3); }, {3, 4, 5, 6}},
        {"page back", [&] { press(Qt::Key_PageUp); }, {1, 2, 3, 4}},
        {"a row on", [&] { TurnWheel(1); }, {3, 4, 5, 6}},
        {"all is seen", [&] { TurnWheel(1); }, {3, 4, 5, 6}},
        {"an image back", [&] { Command(command::PreviousImage); }, {2, 3, 4, 5}},
        {"the first", [&] { Command(command::FirstImage); }, {1, 2, 3, 4}},
        {"the last", [&] { Command(command::LastImage); }, {3, 4, 5, 6}},
    };
    for (const auto& [action, act, shown] : steps) {
        act();
        EXPECT_EQ(GetShown(), shown) << action;
    }
}

// The user sees one picture in parts: what he does to one slice holds for all, also for those that come later.
TEST_F(DMViewportCompositeViewTest, SlicesLookAlike) {
    Show(CtSlices(6));
    QTest::keyClick(&GetTile(0), Qt::Key_PageDown);
    GetTile(1).ChangeWindowLevel(-500, 1500);
    GetTile(1).ZoomAbout(2, {10, 20});
    GetTile(1).PanBy({3, 4});
    const Look look = GetTile(1).GetState().GetLook();
    QTest::keyClick(&GetTile(0), Qt::Key_PageUp);
    for (const int index : {0, 1, 2, 3}) {
        EXPECT_EQ(GetTile(index).GetState().GetWindowLevel(), look.window) << index;
        EXPECT_EQ(GetTile(index).GetState().GetTransformation(), look.transformation) << index;
    }
    Command(command::Invert);
    EXPECT_TRUE(GetTile(3).GetState().IsInverted());
    CCommandHistory::Instance().Undo();
    EXPECT_FALSE(GetTile(3).GetState().IsInverted());
}

TEST_F(DMViewportCompositeViewTest, ResetGoesBackToWhatTheProtocolSays) {
    station.AddImages(CtSlices(6));
    DMHangingProtocolMonitorViewPort viewPort;
    viewPort.tileMatrix = {2, 2};
    viewPort.mViewPortPresentationState.SetInverted(true);
    station.Hang({{{true, 1, 1, true, {viewPort}}}, "Tiles"});
    station.ReceiveAll();
    ASSERT_TRUE(GetTile(1).GetState().IsInverted());
    station.window->SetActiveView(&GetTile(1));
    Command(command::Invert);
    Command(command::ResetView);
    for (const int index : {0, 1, 2, 3})
        EXPECT_TRUE(GetTile(index).GetState().IsInverted()) << index;
}

TEST_F(DMViewportCompositeViewTest, RadiographsKeepTheirOwnLook) {
    Show(Join(samples::CrThorax({.matrix = 64}), samples::CrThorax({.number = 2, .date = "20200101", .matrix = 64})),
         {1, 2});
    const DMWindowLevel window(100, 200);
    GetTile(0).ChangeWindowLevel(100, 200);
    EXPECT_FALSE(GetTile(1).GetState().GetWindowLevel() == window);
    Command(command::NextSeries);
    EXPECT_FALSE(GetTile(0).GetState().GetWindowLevel() == window);
    Command(command::PreviousSeries);
    EXPECT_TRUE(GetTile(0).GetState().GetWindowLevel() == window);
    EXPECT_FALSE(GetTile(1).GetState().GetWindowLevel() == window);
}

TEST_F(DMViewportCompositeViewTest, TheLineBelowTheTilesIsAboutTheActiveOne) {
    auto mammograms = samples::Mammography({.matrix = 64});
    for (auto& make : mammograms) // as some devices send them
        make = [make] {
            auto image = make();
            image->putAndInsertString(DCM_SeriesInstanceUID, "1.2.3");
            return image;
        };
    Show(mammograms);
    const auto getLine = [&] {
        const QRect place(0, GetTile(2).geometry().bottom() + 1, GetViewport().width(), GetViewport().height());
        return GetViewport().grab(place.intersected(GetViewport().rect())).toImage();
    };
    station.window->SetActiveView(&GetTile(0));
    const QImage ofFirst = getLine();
    station.window->SetActiveView(&GetTile(1));
    EXPECT_NE(getLine(), ofFirst) << "it is of the other side";
    station.window->SetActiveView(&GetTile(0));
    EXPECT_EQ(getLine(), ofFirst);
}

TEST_F(DMViewportCompositeViewTest, TheLineBelowTheTilesTellsTheSidesOfEarlierImagesInTheirOrder) {
    const auto takeHands = [](int number, const char* date) {
        samples::Images hands;
        for (const char* const side : {"R", "L"})
            hands.push_back([=, make = samples::DxPelvis({.number = number, .date = date, .matrix = 64}).front()] {
                auto image = make();
                image->putAndInsertString(DCM_SOPInstanceUID,
                                          (std::string("1.2.") + date + (*side == 'R' ? ".1" : ".2")).c_str());
                image->putAndInsertString(DCM_InstanceNumber, *side == 'R' ? "1" : "2");
                image->putAndInsertString(DCM_ImageLaterality, side);
                return image;
            });
        return hands;
    };
    station.AddImages(Join(takeHands(1, "20241225"), takeHands(2, "20240618")));
    DMHangingProtocolMonitorViewPort viewPort;
    viewPort.tileMatrix = {1, 2};
    station.Hang({{{true, 2, 1, true, {viewPort, viewPort}}}, "Hands"});
    station.ReceiveAll();
    DMViewportCompositeView& earlier = *station.window->findChildren<DMViewportCompositeView*>().back();
    const auto tiles = earlier.findChildren<DMFrameView*>();
    ASSERT_THAT(tiles, SizeIs(2));
    for (DMFrameView* const tile : tiles) {
        station.window->SetActiveView(tile);
        EXPECT_THAT(earlier.GetCaption().toStdString(), HasSubstr("Right side   Left side"));
    }
}

TEST_F(DMViewportCompositeViewTest, SelectionReachesOverTheTiles) {
    Show(CtSlices(6));
    QTest::mouseClick(&GetTile(1), Qt::LeftButton);
    QTest::mouseClick(&GetTile(3), Qt::LeftButton, Qt::ShiftModifier);
    EXPECT_EQ(station.document.GetFrameSelection().GetCount(), 3);
    Command(command::SelectAll);
    EXPECT_EQ(station.document.GetFrameSelection().GetCount(), 6);
}

// As seen from the other viewport, a tiled one is a single viewport.
TEST_F(DMViewportCompositeViewTest, FollowsLinkedViewportsOnce) {
    Show(Join(CtSlices(20), CtSlices(20, 2)), {2, 2}, 2);
    DMFrameView& single = *station.window->findChildren<DMFrameView*>().back();
    ASSERT_EQ(&single.GetNavigator(), &single);
    const float zoom = GetTile(0).GetState().GetZoomFactor();
    LinkViewports(true);
    single.StepBy(2);
    EXPECT_THAT(GetShown(), ElementsAre(3, 4, 5, 6));
    single.ZoomAbout(2, {0, 0});
    EXPECT_FLOAT_EQ(GetTile(2).GetState().GetZoomFactor(), 2 * zoom);
    GetTile(3).ZoomAbout(2, {0, 0});
    EXPECT_FLOAT_EQ(GetTile(0).GetState().GetZoomFactor(), 4 * zoom);
    TurnWheel(1);
    EXPECT_THAT(GetShown(), ElementsAre(5, 6, 7, 8));
    EXPECT_EQ(single.GetFrameList().GetCurrentIndex(), 4U);
    LinkViewports(false);
}

TEST_F(DMViewportCompositeViewTest, ShowsWhatIsClickedInThePictorialIndex) {
    Show(Join(CtSlices(6), CtSlices(20, 2, "20200101")));
    DMDisplaySet* const other =
        station.document.GetDisplaySets().GetDisplaySets(DMDisplaySetManager::Reports::Excluded).back();
    GetTile(2).setFocus();
    DMDisplaySetHint hint(other, 7, &GetTile(0));
    station.document.UpdateAllViews(nullptr, hint::ThumbnailClicked, &hint);
    EXPECT_EQ(GetTile(0).GetDisplaySet(), other);
    const auto shown = GetViewport().findChildren<DMFrameView*>();
    EXPECT_TRUE(std::ranges::any_of(
        shown, [&](auto* tile) { return tile->GetState().GetFrame() == *other->GetFrameList().GetFrame(7); }));
}

TEST_F(DMViewportCompositeViewTest, SlicesThatComeWaitForWhatTheUserDraws) {
    DrawWhileImagesCome(CtSlices(12));
    EXPECT_THAT(GetShown(), ElementsAre(1, 2, 3, 4));
}

TEST_F(DMViewportCompositeViewTest, RadiographsThatComeWaitForWhatTheUserDrawsAndLeaveTheFirstOneInItsTile) {
    samples::Images radiographs;
    for (int number = 1; number <= 12; ++number)
        radiographs.push_back([=, make = samples::DxPelvis({.matrix = 64}).front()] {
            auto image = make();
            image->putAndInsertString(DCM_SOPInstanceUID, ("1.2." + std::to_string(number)).c_str());
            image->putAndInsertString(DCM_InstanceNumber, std::to_string(number).c_str());
            return image;
        });
    DrawWhileImagesCome(radiographs);
    EXPECT_THAT(GetShown(), ElementsAre(9, 10, 11, 12));
}

// The commands of the user always find a picture.
TEST_F(DMViewportCompositeViewTest, AnEmptyTileIsNotActive) {
    Show(CtSlices(5));
    station.window->SetActiveView(&GetTile(3));
    QTest::keyClick(&GetTile(3), Qt::Key_PageDown);
    EXPECT_THAT(GetShown(), ElementsAre(5));
    EXPECT_EQ(station.window->GetActiveView(), &GetTile(0));
}

TEST_F(DMViewportCompositeViewTest, LetsGoOfImagesThatAreDeleted) {
    Show(CtSlices(6));
    DMRemovalHint removal(*GetTile(0).GetCurrentImage()->GetParent());
    station.document.UpdateAllViews(nullptr, hint::ElementsRemoved, &removal);
    EXPECT_THAT(GetShown(), IsEmpty());
    EXPECT_FALSE(GetTile(0).GetState().GetFrame().IsValid());
}
