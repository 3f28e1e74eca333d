#include "ImageViewer/Frames/DMImageViewerFrameWnd.h"

#include "ImageViewer/ViewingStation.h"

#include <gtest/gtest.h>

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
