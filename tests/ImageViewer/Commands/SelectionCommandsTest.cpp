#include "ImageViewer/ViewingStation.h"
#include "StudyDataModel/DMFrameSelection.h"

#include <QTest>

#include <gtest/gtest.h>

TEST(SelectionCommands, ClicksMarkFramesAsInAnyList) {
    ViewingStation station;
    auto slices = samples::CtThorax({.matrix = 64, .images = 6});
    slices.erase(slices.begin()); // the localizer
    station.Show(slices);
    DMFrameView& view = station.GetView();
    const DMFrameSelection& selection = station.document.GetFrameSelection();
    const QPoint middle = view.rect().center();
    const auto click = [&](int step, Qt::KeyboardModifiers modifiers = {}) {
        view.StepBy(step);
        QTest::mouseClick(&view, Qt::LeftButton, modifiers, middle);
        return selection.GetCount();
    };
    EXPECT_EQ(click(0), 1);
    EXPECT_EQ(click(3, Qt::ShiftModifier), 4);
    EXPECT_EQ(click(0, Qt::ControlModifier), 3);
    EXPECT_EQ(click(-3), 1);

    QTest::mousePress(&view, Qt::LeftButton, {}, middle);
    QTest::mouseMove(&view, middle + QPoint(40, 0));
    QTest::mouseRelease(&view, Qt::LeftButton, Qt::ControlModifier, middle + QPoint(40, 0));
    EXPECT_EQ(selection.GetCount(), 1) << "that was for the window";

    EXPECT_TRUE(view.OnCmdMsg(command::SelectAll, 0, {}));
    EXPECT_TRUE(selection.AreAllSelected(view.GetFrameList()));
    EXPECT_TRUE(view.OnCmdMsg(command::ClearSelection, 0, {}));
    EXPECT_EQ(selection.GetCount(), 0);
}
