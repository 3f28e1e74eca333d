#include "ImageViewer/Frames/DMImageViewerFrameWnd.h"

#include "ImageViewer/ViewingStation.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "StudyDataModel/Hanging/CriteriumNames.h"

#include <gtest/gtest.h>

// The keys would change, measure or mark an image that nobody sees.
TEST(DMImageViewerFrameWnd, AnEnlargedViewportHasAllTheRoomAndTheKeys) {
    ViewingStation station;
    station.Show(CtSlices(1), 2, 2);
    station.window->show();
    const platform::View* const enlarged = station.window->GetActiveView();
    ASSERT_TRUE(station.window->OnCmdMsg(command::EnlargeViewport, 0, {}));
    EXPECT_NEAR(enlarged->width(), station.window->centralWidget()->width(), 10);
    ASSERT_TRUE(station.window->OnCmdMsg(command::NextView, 0, {}));
    EXPECT_EQ(station.window->GetActiveView(), enlarged);
    ASSERT_TRUE(station.window->OnCmdMsg(command::EnlargeViewport, 0, {}));
    ASSERT_TRUE(station.window->OnCmdMsg(command::NextView, 0, {}));
    EXPECT_NE(station.window->GetActiveView(), enlarged);
}

// An enlarged viewport hides the others no longer than it lives itself.
TEST(DMImageViewerFrameWnd, EveryViewportOfTheNextLayoutHasItsRoom) {
    ViewingStation station;
    station.Show(CtSlices(2), 1, 2);
    station.window->show();
    const int former = station.GetView(0).width();
    ASSERT_TRUE(station.window->OnCmdMsg(command::EnlargeViewport, 0, {}));
    ASSERT_GT(station.GetView(0).width(), former);
    station.Hang(1, 3);
    for (const int index : {0, 1, 2})
        EXPECT_NEAR(station.GetView(index).width(), station.window->centralWidget()->width() / 3, 10) << index;
}

// Or "Diagnosed" would mean the earlier one, and the keys would not scroll.
TEST(DMImageViewerFrameWnd, BeginsWithTheSlicesOfTheNewestStudy) {
    const auto showStudy = [](int recency) {
        const DMCriterium date(tag::StudyDate, CriteriumOperator::IsEqual, {GetRecencyName(recency)});
        return DMHangingProtocolMonitorViewPort(DMCriteriumCollection("Study", {date}));
    };
    auto localizer = showStudy(1);
    localizer.mViewPortPresentationState.ShowOverlay(OverlayType::ScoutLines, true);
    localizer.mViewPortPresentationState.SetWindowLevel(40, 400); // or it would leave no slices for the other one
    ViewingStation station;
    station.AddImages(Join(CtSlices(2), CtSlices(2, 2, "20200101")));
    station.Hang({{DMHangingProtocolMonitor(true, 1, 3, true, {showStudy(3), localizer, showStudy(1)})}, "All"});
    station.ReceiveAll();
    ASSERT_EQ(station.GetView(0).GetCurrentImage()->GetAttributeValue(tag::StudyDate, Relatives::Ancestors,
                                                                      ValueForm::Stored),
              "20200101");
    EXPECT_EQ(station.window->GetActiveView(), &station.GetView(2));
}
