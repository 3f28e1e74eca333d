#include "LumedraGUI/Controls/DMProgressBar.h"
#include "LumedraGUI/Controls/DMQueryToolbar.h"
#include "LumedraGUI/Controls/DMThinFrameDrosteSplitWnd.h"
#include "Platform/Windows/FrameWindow.h"
#include "Platform/Windows/View.h"
#include "Support/Desktop.h"
#include "Support/Waiting.h"

#include <QLabel>
#include <QLineEdit>
#include <QProgressBar>
#include <QStatusBar>
#include <QTest>

#include <gtest/gtest.h>

using namespace platform;

namespace {

constexpr unsigned queryCommand = 39028;

class QueryFrame : public FrameWindow {
public:
    QueryFrame() {
        toolbar = new DMQueryToolbar(this);
        toolbar->CreateEditBox(queryCommand, "Patient ID:");
        addToolBar(toolbar);
    }
    bool OnCmdMsg(unsigned id, int code, const std::any&) override {
        if (id != queryCommand)
            return false;
        if (code != UpdateCommandState)
            queries.push_back(toolbar->GetQueryText());
        return true;
    }

    DMQueryToolbar* toolbar;
    std::vector<std::string> queries;
};

} // namespace

TEST(DMQueryToolbar, EnterAsksForTheTextAndEscForNothing) {
    QueryFrame frame;
    frame.show();
    auto* const edit = frame.findChild<QLineEdit*>();
    QTest::keyClicks(edit, " 123 "); // as it is copied from a letter
    QTest::keyClick(edit, Qt::Key_Return);
    EXPECT_TRUE(frame.queries.empty()) << "the command runs after the key";
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return frame.queries.size() == 1; }));
    EXPECT_EQ(edit->selectedText(), " 123 ");
    QTest::keyClick(edit, Qt::Key_Escape);
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return frame.queries.size() == 2; }));
    EXPECT_EQ(frame.queries, (std::vector<std::string>{"123", ""}));
    test::SavePicture(frame, "query-toolbar");
}

TEST(DMQueryToolbar, LiesInFrontOfReportsWhileTheUserTypes) {
    QueryFrame frame;
    frame.show();
    const DMQueryToolbar& bar = *frame.toolbar;
    frame.toolbar->ComeForTyping({400, 300});
    EXPECT_TRUE(bar.isVisible() && bar.isFloating() && bar.windowFlags().testFlag(Qt::WindowStaysOnTopHint));
    frame.toolbar->GoBack();
    EXPECT_TRUE(bar.isVisible() && !bar.isFloating());
}

TEST(DMProgressBar, TellsWhereToFindHelpWhenThereIsNoProgress) {
    QStatusBar statusBar;
    DMProgressBar progress(statusBar, 40);
    statusBar.show();
    const auto* const text = progress.findChild<QLabel*>();
    const auto* const bar = progress.findChild<QProgressBar*>();
    EXPECT_EQ(text->text(), "For Help, press F1");
    EXPECT_FALSE(bar->isVisible());
    const int height = progress.sizeHint().height();
    statusBar.showMessage("what a button is for");
    EXPECT_FALSE(text->isVisible());
    progress.Show("Loading", 2, 3);
    EXPECT_EQ(text->text(), "Loading( 2/3 )");
    EXPECT_TRUE(text->isVisible());
    EXPECT_TRUE(bar->isVisible());
    EXPECT_EQ(bar->maximum(), 3);
    EXPECT_EQ(progress.sizeHint().height(), height) << "or all above it would move";
    progress.End();
    EXPECT_EQ(text->text(), "For Help, press F1");
    EXPECT_FALSE(bar->isVisible());
}

TEST(DMThinFrameSplitterWnd, LastPanesTakeTheRoomThatIsLeft) {
    DMThinFrameSplitterWnd splitter(2, 2);
    auto* const corner = new QWidget;
    splitter.PlaceWindowInPane(1, 1, corner);
    splitter.resize(400, 300);
    splitter.show();
    splitter.SetColumnWidth(0, 100);
    splitter.SetRowHeight(0, 50);
    EXPECT_EQ(corner->geometry(), QRect(104, 54, 296, 246));
    EXPECT_EQ(splitter.GetRowHeight(5), 0);

    QTest::mousePress(&splitter, Qt::LeftButton, {}, {102, 10});
    QTest::mouseMove(&splitter, {150, 10});
    QTest::mouseRelease(&splitter, Qt::LeftButton, {}, {150, 10});
    EXPECT_EQ(splitter.GetColumnWidth(0), 150);

    splitter.resize(120, 300);
    EXPECT_EQ(splitter.GetColumnWidth(0), 92);
    EXPECT_EQ(splitter.GetColumnWidth(1), 24);
}

TEST(DMThinFrameSplitterWnd, FixedBarsStayWhereTheyAre) {
    DMThinFrameSplitterWnd splitter(1, 2, false);
    splitter.resize(400, 300);
    splitter.show();
    splitter.SetColumnWidth(0, 100);
    QTest::mousePress(&splitter, Qt::LeftButton, {}, {102, 10});
    QTest::mouseMove(&splitter, {150, 10});
    EXPECT_EQ(splitter.GetColumnWidth(0), 100);
}

// +-----+-----+
// |     |  A  |
// |     +-----+
// |     |  B  |
// +-----+-----+
TEST(DMThinFrameDrosteSplitWnd, CountsAndSizesTheRowsOfBothGrids) {
    DMThinFrameDrosteSplitWnd splitter(1, 2, true, 6);
    auto* const inner = splitter.CreateNestedSplitter(0, 1, 2, 1, true, 6);
    ASSERT_TRUE(inner);
    splitter.resize(406, 306);
    splitter.show();
    EXPECT_EQ(splitter.GetRowCount(), 2);
    EXPECT_EQ(splitter.GetColumnCount(), 2);
    EXPECT_EQ(splitter.GetOwnRowCount(), 1);
    EXPECT_EQ(splitter.GetPane(0, 1), inner);
    EXPECT_EQ(splitter.CreateNestedSplitter(0, 0, 2, 1), nullptr) << "There is one already.";
    EXPECT_EQ(DMThinFrameDrosteSplitWnd(1, 1).CreateNestedSplitter(0, 1, 2, 1), nullptr) << "There is no such pane.";

    splitter.SetColumnWidth(0, 100);
    splitter.SetRowHeight(0, 50);
    EXPECT_EQ(inner->geometry(), QRect(106, 0, 300, 306));
    EXPECT_EQ(inner->GetRowHeight(0), 50);
    EXPECT_EQ(splitter.GetRowHeight(1), 250);
}

TEST(DMThinFrameDrosteSplitWnd, RowsAfterTheInnerGridFollowIt) {
    DMThinFrameDrosteSplitWnd splitter(3, 1);
    auto* const inner = splitter.CreateNestedSplitter(1, 0, 2, 1);
    splitter.resize(100, 400);
    splitter.show();
    const int heights[] = {40, 50, 60};
    for (int row = 0; row < 3; ++row)
        splitter.SetRowHeight(row, heights[row]);
    for (int row = 0; row < 3; ++row)
        EXPECT_EQ(splitter.GetRowHeight(row), heights[row]) << row;
    EXPECT_EQ(splitter.GetRowHeight(3), 400 - 40 - 50 - 60 - 3 * 4);
    EXPECT_EQ(inner->geometry(), QRect(0, 44, 100, 114));
}
