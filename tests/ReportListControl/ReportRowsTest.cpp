#include "LumedraInfrastructure/Errors/DMException.h"
#include "ReportListControl/ReportCell.h"
#include "ReportListControl/ReportLayout.h"
#include "ReportListFixture.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

const std::string emptyCell = "(-1,-1,-1,-1,-1,-1)|";

using ReportRowsTest = ReportListFixture<CReportCtrl>;

} // namespace

TEST_F(ReportRowsTest, ARowIsOneTextOfItsCells) {
    Fill({"Smith"});
    EXPECT_EQ(list.GetRowRecord(0).text, "(-1,-1,-1,-1,5,-1)Smith|" + emptyCell + emptyCell);
    list.DefineColumn(0, {.caption = "Priority"});
    EXPECT_EQ(list.GetRowRecord(0).text, emptyCell + "(-1,-1,-1,-1,5,-1)Smith|" + emptyCell + emptyCell);
    EXPECT_THAT(list.GetColumns().GetShown(), ElementsAre(1, 2, 3)) << "shown columns keep their cells";
}

TEST_F(ReportRowsTest, TextsMayHoldWhatPartsTheCells) {
    Fill({"a|(1,2)|b"});
    list.SetCellText(0, 1, "(|");
    list.SetCellText(0, 2, "last");
    EXPECT_EQ(list.GetCellText(0, 0), "a|(1,2)|b");
    EXPECT_EQ(list.GetCellText(0, 1), "(|");
    EXPECT_EQ(list.GetCellText(0, 2), "last");
}

TEST_F(ReportRowsTest, WritingChangesOnlyWhatIsGiven) {
    Fill({"Smith"});
    list.SetItemInfo(
        {.item = 0, .subitem = 0, .sortText = "2", .check = TickedBox, .state = ReportBold | ReportSelected});
    list.SetItemInfo({.item = 0, .subitem = 0, .image = 3});
    const auto info = list.GetItemInfo(0, 0);
    ASSERT_TRUE(info);
    EXPECT_EQ(info->text, "Smith");
    EXPECT_EQ(info->sortText, "2");
    EXPECT_EQ(info->check, TickedBox);
    EXPECT_EQ(info->image, 3);
    EXPECT_EQ(info->textColour, std::nullopt);
    EXPECT_EQ(info->state, ReportBold) << "only the user and the selecting operations select";
    EXPECT_EQ(info->itemData, 100);
    EXPECT_TRUE(list.SetCellText(0, 0, std::nullopt));
    EXPECT_EQ(list.GetCellText(0, 0), std::nullopt);
}

TEST_F(ReportRowsTest, LongTextsEndAtACharacter) {
    Fill({"x"});
    std::string greek;
    for (int count = 0; count < 200; ++count)
        greek += "λ";
    list.SetCellText(0, 0, greek);
    EXPECT_EQ(list.GetCellText(0, 0), greek.substr(0, 254));
}

TEST_F(ReportRowsTest, ARowInsertedAboveMovesTheOthersAndTheirSelection) {
    Fill({"a", "b", "c"});
    list.SelectItem(2, false);
    EXPECT_EQ(list.InsertItemInfo({.item = 0, .subitem = 0, .text = "new"}), 0);
    EXPECT_THAT(GetColumnTexts(), ElementsAre("new", "a", "b", "c"));
    EXPECT_THAT(list.CollectSelected(), ElementsAre(3));
    EXPECT_EQ(list.GetFirstSelected(), 3);
    EXPECT_EQ(list.GetFocusRow(), 3);
    EXPECT_EQ(list.InsertItemInfo({.item = 9}), noItem);
}

TEST_F(ReportRowsTest, TheOwnerHearsOfEveryDeletedRow) {
    Fill({"a", "b"});
    list.DeleteAllRows();
    EXPECT_THAT(owner.TakeLog(), ElementsAre("deleted 100", "deleted 101"));
    EXPECT_EQ(list.GetRowCount(), 0);
    EXPECT_THROW(list.GetCellText(0, 0), DMException);
}

TEST(ReportListener, AListOutlivesItsOwner) {
    CReportCtrl list;
    list.DefineColumn(0, {});
    {
        ListOwner owner;
        list.SetListener(owner);
    }
    list.InsertItemInfo({});
    list.DeleteAllRows();
    EXPECT_EQ(list.GetRowCount(), 0);
}

TEST_F(ReportRowsTest, ARowMayHaveAColourOfItsOwn) {
    Fill({"a", "b"});
    EXPECT_EQ(list.InsertColour(0, RGB(10, 200, 30)), 0);
    list.SetItemInfo({.item = 1, .backgroundColour = 0});
    const QImage picture = list.viewport()->grab().toImage();
    const auto getColour = [&](int row) { return picture.pixelColor(FindCell(row, 2) * picture.devicePixelRatio()); };
    EXPECT_EQ(getColour(1), QColor(10, 200, 30));
    EXPECT_EQ(getColour(0), list.palette().color(QPalette::Base));
}

TEST(ReportCell, DamagedRowsAreNoticed) {
    EXPECT_FALSE(FindPiece("", 0));
    EXPECT_FALSE(FindPiece(emptyCell, 1));
    EXPECT_FALSE(FindPiece("(1,2|", 0));
    EXPECT_THROW(FindPiece("(1,2,3,4,5,6", 0), DMException);
    EXPECT_EQ(FindPiece("(-1,-1,-1,-1,900,-1)short", 0)->cell.text, "short");
}

TEST(ReportLayout, IsOneLineOfText) {
    const ReportLayout layout{{120, 80, 200}, {2, 0}, ReportLayout::Sort{1, true}};
    EXPECT_EQ(layout.ToText(), "(3,2) 120 80 200 2 0 (1,1)");
    EXPECT_EQ(ReportLayout::FromText(layout.ToText(), 3), layout);
    EXPECT_EQ(ReportLayout::FromText("(3,2) 120 80 200 2 0", 3), (ReportLayout{{120, 80, 200}, {2, 0}, {}}));
}

TEST(ReportLayout, DamagedTextsAreRefused) {
    for (const char* text :
         {"", "(2,2) 120 80 1 0", "(3,0) 120 80 200", "(3,2) 120 80 200 2", "(3,2) 120 80 200 2 3",
          "(3,2) 120 80 200 2 2", "(3,2) 120 -80 200 2 0", "(3,2) 120 99999 200 2 0", "(3,9) 1 2 3 4"})
        EXPECT_FALSE(ReportLayout::FromText(text, 3)) << text;
}
