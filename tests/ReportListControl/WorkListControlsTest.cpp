#include "ReportListControl/CReportView.h"
#include "ReportListControl/DMMultiLetterAdvanceReportCtrl.h"
#include "ReportListFixture.h"
#include "Support/Waiting.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class WorkListControlsTest : public ReportListFixture<DMMultiLetterAdvanceReportCtrl> {
protected:
    void SetWidths(int first, int second, int third) {
        list.SetColumnWidth(0, first);
        list.SetColumnWidth(1, second);
        list.SetColumnWidth(2, third);
    }
    int Type(const char* text) {
        owner.TakeLog();
        QTest::keyClicks(&list, text);
        EXPECT_TRUE(test::ProcessEventsUntil([this] { return !owner.TakeLog().empty(); })) << text;
        return list.GetFirstSelected();
    }
};

} // namespace

TEST_F(WorkListControlsTest, TheLastColumnFillsTheWindow) {
    SetWidths(100, 150, 100);
    list.SetTargetWidth(500);
    EXPECT_EQ(list.GetColumns()[2].width, 250);
    list.ModifyReportStyle(0, ReportDragOutColumns);
    auto& header = list.GetHeaderCtrl();
    Drag(header, FindHeading(0), *list.viewport(), QPoint(50, 150));
    EXPECT_THAT(list.GetColumns().GetShown(), ElementsAre(1, 2));
    EXPECT_EQ(list.GetColumns()[2].width, 350);
}

TEST_F(WorkListControlsTest, ANewColumnTakesNoMoreThanIsLeft) {
    for (const auto& [own, shown] : {std::pair(120, 104), {100, 100}}) {
        list.DeactivateColumn(2);
        SetWidths(200, 150, own);
        list.SetTargetWidth(300);
        SetWidths(200, 150, own);
        EXPECT_EQ(list.ActivateColumn(2, 2), 2);
        EXPECT_EQ(list.GetColumns()[2].width, shown);
    }
}

TEST_F(WorkListControlsTest, TheLayoutComesBackWithItsSorting) {
    list.DeactivateColumn(1);
    SetWidths(150, 150, 150);
    list.SortByColumn(2, false);
    ASSERT_TRUE(list.SaveLayout("ListViewSettings", "ListViewEntry10101"));

    DMMultiLetterAdvanceReportCtrl other;
    for (int definition = 0; definition < 3; ++definition)
        other.DefineColumn(definition, {.fitsCaption = true});
    EXPECT_FALSE(other.LoadLayout("ListViewSettings", "ListViewEntry5"));
    ASSERT_TRUE(other.LoadLayout("ListViewSettings", "ListViewEntry10101"));
    EXPECT_THAT(other.GetColumns().GetShown(), ElementsAre(0, 2));
    EXPECT_EQ(other.GetColumns()[0].width, 150);
    EXPECT_EQ(other.GetColumns()[2].width, 150);
    EXPECT_EQ(other.GetSortColumn(), 2);
    EXPECT_FALSE(other.GetColumns().IsSortAscending());
}

TEST_F(WorkListControlsTest, TypingFindsARow) {
    Fill({"Adams", "Sanders", "Smith", "Ødegård", "Smythe"});
    EXPECT_EQ(Type("sm"), 2);
    EXPECT_EQ(Type("s"), 4) << "the same letter goes on";
    EXPECT_EQ(Type("s"), 1) << "and begins again";
    EXPECT_EQ(Type("adz"), 0) << "the longest beginning that there is";
}

TEST_F(WorkListControlsTest, TypingFindsWholeNames) {
    Fill({"Smith, Ann", "Smith, Joe", "Van Dyke, Eve", "Vance, Ida"});
    EXPECT_EQ(Type("smith, j"), 1);
    EXPECT_EQ(Type("van d"), 2);
}

TEST_F(WorkListControlsTest, WhatFollowsTheTypingHoldsAgainstIt) {
    Fill({"Adams", "Baker", "Smith", "Young"});
    QTest::keyClicks(&list, "s");
    Press(Qt::Key_Down);
    EXPECT_EQ(list.GetFirstSelected(), 3) << "below the one that was typed";
    QTest::keyClicks(&list, "b");
    QFocusEvent menuOpens(QEvent::FocusOut, Qt::PopupFocusReason);
    QApplication::sendEvent(&list, &menuOpens);
    EXPECT_EQ(list.GetFirstSelected(), 1) << "which the menu is about";
    QTest::keyClicks(&list, "s");
    Click(1);
    QTest::qWait(1000); // longer than a typist pauses
    EXPECT_EQ(list.GetFirstSelected(), 1);
}

TEST(CReportView, TheListFillsItAndTakesItsFocus) {
    CReportView view({}, nullptr, std::make_unique<DMMultiLetterAdvanceReportCtrl>());
    view.resize(400, 200);
    view.show();
    view.activateWindow();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&view));
    view.setFocus();
    EXPECT_TRUE(view.GetReportCtrl().hasFocus());
    EXPECT_EQ(view.GetReportCtrl().size(), view.size());
}
