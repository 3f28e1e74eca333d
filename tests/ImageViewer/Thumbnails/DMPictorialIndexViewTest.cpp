#include "ImageViewer/Thumbnails/DMPictorialIndexView.h"

#include "ImageViewer/Thumbnails/DMThumbnailPool.h"
#include "ImageViewer/ViewingStation.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Support/Waiting.h"

#include <QTest>

#include <gtest/gtest.h>

TEST(DMPictorialIndexView, AClickBringsTheSeriesIntoTheActiveViewport) {
    ViewingStation station;
    station.Show(samples::CtThorax({.matrix = 64, .images = 4})); // a localizer and slices
    DMFrameView& view = station.GetView();
    station.window->SetActiveView(&view);
    EXPECT_TRUE(station.window->OnCmdMsg(command::TogglePictorialIndex));
    auto& index = *station.window->findChild<DMPictorialIndexView*>();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return index.isVisible() && index.Refresh(); }));

    const auto sets = station.document.GetDisplaySets().GetDisplaySets(DMDisplaySetManager::Reports::Excluded);
    ASSERT_EQ(sets.size(), 2U);
    const auto hasPicture = [](const DMDisplaySet* set) {
        return std::ranges::any_of(set->GetFrameList(),
                                   [](const auto& frame) { return GetThumbnailPool().GetThumbnail(*frame); });
    };
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return std::ranges::all_of(sets, hasPicture); }));

    std::set<DMDisplaySet*> shown;
    for (const int cell : {0, 1}) {
        QTest::mouseClick(&index, Qt::LeftButton, {}, {index.height() * cell + 20, 20});
        shown.insert(view.GetDisplaySet());
        EXPECT_EQ(station.window->GetActiveView(), &view);
    }
    EXPECT_EQ(shown, std::set<DMDisplaySet*>(sets.begin(), sets.end()));
}

TEST(DMPictorialIndexView, ASeriesCanBeChosenWhileOthersAreStillToCome) {
    ViewingStation station;
    const auto images = station.AddImages(samples::CtThorax({.matrix = 64, .images = 4}));
    station.Hang();
    EXPECT_TRUE(station.window->OnCmdMsg(command::TogglePictorialIndex));
    auto& index = *station.window->findChild<DMPictorialIndexView*>();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return index.isVisible(); }));
    station.Receive(*images.front());
    station.Receive(*images.back());
    std::set<const DMDisplaySet*> shown;
    for (const int cell : {0, 1}) {
        QTest::mouseClick(&index, Qt::LeftButton, {}, {index.height() * cell + 20, 20});
        shown.insert(station.GetView().GetDisplaySet());
    }
    EXPECT_EQ(shown.size(), 2U);
}

TEST(DMPictorialIndexView, ASeriesOpensAtItsBeginningInWhateverOrderItsImagesCome) {
    ViewingStation station;
    const auto images = station.AddImages(Join(CtSlices(2, 1, "20240312"), CtSlices(5, 2)));
    const std::span slices = std::span(images).subspan(2);
    station.Hang();
    EXPECT_TRUE(station.window->OnCmdMsg(command::TogglePictorialIndex));
    auto& index = *station.window->findChild<DMPictorialIndexView*>();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return index.isVisible(); }));
    const auto click = [&] { QTest::mouseClick(&index, Qt::LeftButton, {}, {index.height() + 20, 20}); };
    station.Receive(*images.front());
    station.Receive(*slices[3]);
    click();
    DMFrameView& view = station.GetView();
    EXPECT_EQ(view.GetCurrentImage(), slices[3]);
    for (const std::size_t next : {1, 0, 4})
        station.Receive(*slices[next]);
    EXPECT_EQ(view.GetCurrentImage(), slices[0]) << "he has not gone on yet";
    view.StepBy(1);
    station.ReceiveAll();
    EXPECT_EQ(view.GetCurrentImage(), slices[1]) << "he has";
    EXPECT_TRUE(
        test::ProcessEventsUntil([&] { return GetThumbnailPool().GetThumbnail(DMFrame(slices[0], 1)) != nullptr; }));
    click();
    EXPECT_EQ(view.GetCurrentImage(), slices[0]);
}

TEST(DMPictorialIndexView, TellsWhyASeriesIsMissing) {
    ViewingStation station;
    const auto images = station.AddImages(Join(CtSlices(2, 1, "20240311"), CtSlices(2, 2, "20230105")));
    station.Hang();
    EXPECT_TRUE(station.window->OnCmdMsg(command::TogglePictorialIndex));
    auto& index = *station.window->findChild<DMPictorialIndexView*>();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return index.isVisible(); }));
    const auto grabSecond = [&] {
        const int size = index.height();
        return index.grab({size, 0, size, size / 2}).toImage();
    };
    station.Receive(*images[0]);
    station.Receive(*images[1]);
    const QImage empty = grabSecond();
    const auto end = [&](const std::string& reason) {
        images[2]->SetLoadFailure(reason);
        station.document.SetImagesShown(true);
        station.document.UpdateAllViews(nullptr, hint::ImagesReady);
        return grabSecond();
    };
    const QImage busy = end("The archive is busy.");
    EXPECT_NE(busy, empty);
    EXPECT_NE(end("The image is on a disk in the cupboard."), busy);

    const auto* const shown = station.GetView().GetCurrentImage();
    QTest::mouseClick(&index, Qt::LeftButton, {}, {index.height() + 20, 20});
    EXPECT_EQ(station.GetView().GetCurrentImage(), shown) << "there is nothing to show in its place";
}

TEST(DMPictorialIndexView, MarksTheSeriesInItsOwnWindow) {
    ViewingStation station;
    station.Show(samples::CtThorax({.matrix = 64, .images = 4}));
    EXPECT_TRUE(station.window->OnCmdMsg(command::TogglePictorialIndex));
    auto& index = *station.window->findChild<DMPictorialIndexView*>();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return index.isVisible() && index.Refresh(); }));
    station.document.UpdateAllViews(nullptr, hint::ThumbnailsWanted);
    const auto getMark = [&] { return index.grab({0, 0, index.height(), 1}).toImage(); };
    const QImage marked = getMark();

    DMImageViewerFrameWnd other; // on the next monitor
    other.LoadFrame(station.document);
    other.InitialUpdate(true);
    auto& view = *other.findChild<DMFrameView*>();
    view.StepBySeries(view.GetDisplaySet() == station.GetView().GetDisplaySet() ? 1 : 0);
    ASSERT_NE(view.GetDisplaySet(), station.GetView().GetDisplaySet());
    station.document.UpdateAllViews(nullptr, hint::ThumbnailsWanted);
    EXPECT_EQ(getMark(), marked);
}

TEST(DMPictorialIndexView, ASeriesIsDraggedToAnyViewport) {
    ViewingStation station;
    station.Show(samples::CtThorax({.matrix = 64, .images = 4}), 1, 3); // the third viewport is empty
    station.window->show();
    EXPECT_TRUE(station.window->OnCmdMsg(command::TogglePictorialIndex));
    auto& index = *station.window->findChild<DMPictorialIndexView*>();
    ASSERT_TRUE(test::ProcessEventsUntil([&] { return index.isVisible() && index.Refresh(); }));
    DMFrameView &first = station.GetView(0), &third = station.GetView(2);
    station.window->SetActiveView(&first);
    auto* const before = first.GetDisplaySet();

    QTest::mousePress(&index, Qt::LeftButton, {}, {20, 20});
    QTest::mouseRelease(&index, Qt::LeftButton, {}, index.mapFromGlobal(third.mapToGlobal(third.rect().center())));
    EXPECT_TRUE(third.GetDisplaySet());
    EXPECT_EQ(first.GetDisplaySet(), before);
    EXPECT_EQ(station.window->GetActiveView(), &third);
}

TEST(DMPictorialIndexView, TellsAPriorFromTheNewStudy) {
    ViewingStation station;
    station.Show(Join(CtSlices(2, 1, "20240311"), CtSlices(2, 2, "20230105")));
    EXPECT_TRUE(station.window->OnCmdMsg(command::TogglePictorialIndex));
    auto& index = *station.window->findChild<DMPictorialIndexView*>();
    station.document.UpdateAllViews(nullptr, hint::ImagesPlaced);
    const auto getLabel = [&](int cell) {
        constexpr int border = 2, height = 30;
        const int size = index.height();
        return index.grab({cell * size + border, size - height, size - 2 * border, height - border}).toImage();
    };
    ASSERT_TRUE(index.Refresh());
    EXPECT_NE(getLabel(0), getLabel(1));
    EXPECT_NE(getLabel(1), getLabel(2)) << "there are two";
}
