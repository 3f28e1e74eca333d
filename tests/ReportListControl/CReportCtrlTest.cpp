#include "LumedraInfrastructure/Errors/DMException.h"
#include "Platform/Settings/RegistryStore.h"
#include "ReportListControl/CReportSubItemListCtrl.h"
#include "ReportListControl/CReportTipCtrl.h"
#include "ReportListFixture.h"
#include "Support/Desktop.h"
#include "Support/Waiting.h"

#include <QAction>
#include <QApplication>
#include <QContextMenuEvent>
#include <QDialog>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QPainter>
#include <QPushButton>
#include <QScrollBar>
#include <QWheelEvent>

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class CReportCtrlTest : public ReportListFixture<CReportCtrl> {
protected:
    QLineEdit* GetEditor() { return qobject_cast<QLineEdit*>(QApplication::focusWidget()); }
    void StartCellEditing() {
        Fill({"Smith", "Jones"});
        list.ModifyReportStyle(0, ReportCellFocus);
        Click(0);
        owner.TakeLog();
    }
    bool IsScrolledTo(int row) { return list.verticalScrollBar()->value() == row; }
};

class RefilledListTest : public CReportCtrlTest {
protected:
    struct Patient {
        std::string name, date;
    };
    // As owners do it whenever something has changed
    void Show(const std::vector<Patient>& patients) {
        list.DeleteAllRows();
        for (const auto& [name, date] : patients) {
            const int item = list.InsertItemInfo({.item = list.GetRowCount(), .subitem = 0, .text = name, .key = name});
            list.SetCellText(item, 1, date);
        }
        list.Resort();
    }
};

} // namespace

TEST_F(CReportCtrlTest, ClicksSelectAsTheKeysBesideThemSay) {
    FillNumbers(8);
    Click(3);
    EXPECT_THAT(owner.TakeLog(), ElementsAre("+3", "done"));
    Click(6, Qt::ShiftModifier);
    EXPECT_THAT(list.CollectSelected(), ElementsAre(3, 4, 5, 6));
    Click(4, Qt::ControlModifier);
    EXPECT_THAT(list.CollectSelected(), ElementsAre(3, 5, 6));
    owner.TakeLog();
    Click(1);
    EXPECT_THAT(owner.TakeLog(), ElementsAre("+1", "-3", "-5", "-6", "done"));

    list.ModifyReportStyle(0, ReportSingleSelection);
    Click(5, Qt::ShiftModifier);
    EXPECT_THAT(list.CollectSelected(), ElementsAre(5));
}

TEST_F(CReportCtrlTest, AVetoKeepsARowAsItIs) {
    FillNumbers(4);
    Click(2);
    owner.vetoedItem = 2;
    Click(0);
    EXPECT_THAT(list.CollectSelected(), ElementsAre(2, 0));
}

TEST_F(CReportCtrlTest, PlainClicksMayToggle) {
    FillNumbers(4);
    CReportCtrl::SetClickTogglesSelection(true);
    for (const int row : {0, 2, 3, 0})
        Click(row);
    CReportCtrl::SetClickTogglesSelection(false);
    EXPECT_THAT(list.CollectSelected(), ElementsAre(2, 3));
}

TEST_F(CReportCtrlTest, MaskedNotificationsStayAway) {
    FillNumbers(2);
    auto options = list.GetReportOptions();
    options.notificationMask &= ~(1u << (ReportNotifyDrawPreview - ReportNotifyItemChanged));
    list.SetReportOptions(options);
    Click(1);
    EXPECT_THAT(owner.TakeLog(), ElementsAre("done"));
}

TEST_F(CReportCtrlTest, KeysMoveFocusAndSelection) {
    FillNumbers(100);
    Press(Qt::Key_Down);
    EXPECT_THAT(owner.TakeLog(), ElementsAre("+0", "done"));
    Press(Qt::Key_Down, Qt::ShiftModifier);
    EXPECT_THAT(list.CollectSelected(), ElementsAre(0, 1));
    Press(Qt::Key_Down, Qt::ControlModifier);
    EXPECT_EQ(list.GetFocusRow(), 2);
    EXPECT_THAT(list.CollectSelected(), ElementsAre(0, 1));
    Press(Qt::Key_Space);
    EXPECT_THAT(list.CollectSelected(), ElementsAre(0, 1, 2));
    Press(Qt::Key_Space, Qt::ControlModifier);
    EXPECT_THAT(list.CollectSelected(), ElementsAre(0, 1));

    Press(Qt::Key_End);
    EXPECT_THAT(list.CollectSelected(), ElementsAre(99));
    EXPECT_TRUE(list.IsItemVisible(99, true));
    const int lastPage = list.verticalScrollBar()->value();
    Press(Qt::Key_PageDown);
    EXPECT_TRUE(IsScrolledTo(lastPage));
    Press(Qt::Key_PageUp);
    EXPECT_EQ(list.GetFocusRow(), lastPage);
    Press(Qt::Key_PageUp);
    EXPECT_LT(list.GetFocusRow(), lastPage);
    EXPECT_TRUE(IsScrolledTo(list.GetFocusRow()));
    Press(Qt::Key_Home, Qt::ShiftModifier);
    EXPECT_EQ(list.GetFocusRow(), 0);
    EXPECT_GT(list.CollectSelected().size(), 20u);
    EXPECT_TRUE(IsScrolledTo(0));
}

TEST_F(CReportCtrlTest, EnterOpensARowAsADoubleClickDoes) {
    FillNumbers(3);
    QTest::keyPress(&list, Qt::Key_Down);
    QTest::keyPress(&list, Qt::Key_Return); // before the arrow is let go
    EXPECT_THAT(owner.TakeLog(), ElementsAre("+0", "done", "open 0"));
    QKeyEvent held(QEvent::KeyPress, Qt::Key_Return, {}, "\r", true);
    QCoreApplication::sendEvent(&list, &held);
    QTest::keyPress(&list, Qt::Key_Return, Qt::ControlModifier); // of a command that is disabled
    EXPECT_THAT(owner.TakeLog(), IsEmpty());
}

TEST_F(CReportCtrlTest, KeysWorkInTheListWhateverCommandHasThem) {
    FillNumbers(100);
    QAction command;
    command.setShortcuts({Qt::Key_PageDown, Qt::Key_Down, Qt::Key_Delete, Qt::Key_Return});
    list.addAction(&command);
    int starts = 0;
    QObject::connect(&command, &QAction::triggered, &list, [&] { ++starts; });
    Press(Qt::Key_Down);
    EXPECT_THAT(list.CollectSelected(), ElementsAre(0));

    auto& header = list.GetHeaderCtrl();
    header.setFocus();
    QTest::keyClick(&header, Qt::Key_Return);
    EXPECT_EQ(list.GetSortColumn(), 0);
    QTest::keyClick(&header, Qt::Key_Delete);
    QTest::keyClick(&header, Qt::Key_PageDown);
    EXPECT_GT(list.GetFocusRow(), 0) << "the list has a use for it";
    list.BeginEdit(list.GetFocusRow(), 0);
    QTest::keyClick(GetEditor(), Qt::Key_PageDown);
    EXPECT_EQ(starts, 0);
}

TEST_F(CReportCtrlTest, KeysWaitForRows) {
    for (const int key : {Qt::Key_Down, Qt::Key_Space, Qt::Key_PageDown, Qt::Key_End, Qt::Key_Up})
        Press(key);
    FillNumbers(3);
    EXPECT_THAT(list.CollectSelected(), IsEmpty());
    Press(Qt::Key_Down);
    EXPECT_THAT(list.CollectSelected(), ElementsAre(0));
    Press(Qt::Key_Space, Qt::ControlModifier);
    EXPECT_THAT(list.CollectSelected(), IsEmpty());
}

TEST_F(CReportCtrlTest, NothingCanBeSelected) {
    FillNumbers(3);
    const int items[] = {0, 2};
    list.SelectItems(items, false);
    list.SelectItems({}, true);
    EXPECT_THAT(list.CollectSelected(), ElementsAre(0, 2));
    list.SelectItems({}, false);
    EXPECT_THAT(list.CollectSelected(), IsEmpty());
}

TEST_F(CReportCtrlTest, AnOwnerMayFillTheListAnewWhateverItIsTold) {
    struct RefillingOwner : ReportListener {
        explicit RefillingOwner(CReportCtrl& list) : list(list) {}
        void Refill(const char* notification) {
            if (awaited != notification)
                return;
            awaited.clear();
            list.DeleteAllRows();
            for (const int item : {0, 1})
                list.InsertItemInfo({.item = item, .subitem = 0, .text = "new"});
            list.SelectItem(1, false);
        }
        bool OnLButtonDown(const structREPORTNOTIFY&) override { return Refill("button"), false; }
        bool OnItemChanging(const structREPORTNOTIFY&) override { return Refill("changing"), false; }
        void OnItemChanged(const structREPORTNOTIFY&) override { Refill("changed"); }
        bool OnBeginEdit(structEDITNOTIFY&) override { return Refill("edit"), false; }
        bool OnEndEdit(const structEDITNOTIFY&) override { return Refill("end of edit"), false; }

        CReportCtrl& list;
        std::string awaited;
    } refillingOwner(list);
    list.SetListener(refillingOwner);
    list.ModifyReportStyle(0, ReportCellFocus);
    for (const char* notification : {"button", "changing", "changed", "edit", "end of edit"}) {
        list.DeleteAllRows();
        FillNumbers(6);
        Click(2);
        refillingOwner.awaited = notification;
        Click(4, Qt::ShiftModifier);
        list.BeginEdit(0, 0);
        list.EndEdit(true);
        EXPECT_EQ(refillingOwner.awaited, "") << notification;
        EXPECT_THAT(GetColumnTexts(), ElementsAre("new", "new"));
        EXPECT_THAT(list.CollectSelected(), ElementsAre(1)) << notification;
        EXPECT_EQ(list.GetFocusRow(), 1) << notification;
    }
}

TEST_F(CReportCtrlTest, SelectingAllTellsNobody) {
    FillNumbers(5);
    Click(1);
    owner.TakeLog();
    list.SelectAllRows();
    EXPECT_EQ(list.CollectSelected().size(), 5u);
    EXPECT_EQ(list.GetFocusRow(), 1);
    EXPECT_THAT(owner.TakeLog(), IsEmpty());
}

TEST_F(CReportCtrlTest, HeadingsSort) {
    Fill({"b", "C", "a", "é"});
    Click(0);
    ClickHeading(0);
    EXPECT_THAT(GetColumnTexts(), ElementsAre("C", "a", "b", "é"));
    EXPECT_EQ(list.GetFocusRow(), 2) << "the focus stays on its item";
    ClickHeading(0);
    EXPECT_THAT(GetColumnTexts(), ElementsAre("é", "b", "a", "C"));

    list.SetItemInfo({.item = 1, .subitem = 0, .sortText = "zz"});
    EXPECT_TRUE(list.Resort());
    EXPECT_THAT(GetColumnTexts(), ElementsAre("é", "C", "b", "a"));
    list.ModifyReportStyle(0, ReportNoHeaderSort);
    ClickHeading(0);
    EXPECT_THAT(GetColumnTexts(), ElementsAre("é", "C", "b", "a"));
}

TEST_F(RefilledListTest, RowsStayWhereTheyAre) {
    Show({{"Cox", "2"}, {"Ash", "1"}, {"Bell", "1"}, {"Dunn", "1"}});
    ClickHeading(0);
    ClickHeading(1);
    EXPECT_THAT(GetColumnTexts(), ElementsAre("Ash", "Bell", "Dunn", "Cox"));
    Show({{"Cox", "2"}, {"Dunn", "1"}, {"Bell", "9"}, {"Ash", "1"}});
    EXPECT_THAT(GetColumnTexts(), ElementsAre("Ash", "Bell", "Dunn", "Cox")) << "whatever their cells say now";
    Show({{"Dunn", "1"}, {"Eve", "3"}, {"Fry", "0"}, {"Ash", "1"}, {"Cox", "2"}});
    EXPECT_THAT(GetColumnTexts(), ElementsAre("Fry", "Ash", "Dunn", "Cox", "Eve")) << "New ones are sorted in.";

    list.DeleteAllRows();
    list.grab(); // the user sees an empty list
    Show({{"Eve", "1"}, {"Dunn", "1"}, {"Cox", "0"}, {"Ash", "1"}});
    EXPECT_THAT(GetColumnTexts(), ElementsAre("Cox", "Ash", "Dunn", "Eve"));
}

TEST_F(RefilledListTest, TheRowUnderTheMouseStaysThere) {
    std::vector<Patient> patients;
    for (int number = 100; number < 200; ++number)
        patients.push_back({"Patient " + std::to_string(number), std::to_string(number)});
    Show(patients);
    ClickHeading(0);
    list.verticalScrollBar()->setValue(40);
    const QPoint point = FindCell(45);
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, point);
    for (int number = 0; number < 30; ++number)
        patients.push_back({"Older " + std::to_string(number), ""});
    Show(patients);
    EXPECT_EQ(list.GetCellText(list.HitTest(point).item, 0), "Patient 145");

    Show({{"Somebody else", ""}});
    Show(patients);
    EXPECT_TRUE(IsScrolledTo(0)) << "another list begins at its top";
}

TEST_F(CReportCtrlTest, CellsWithoutTextSortByCheckMarkOrImage) {
    for (const auto& [check, image] : {std::pair(1, -1), {0, -1}, {-1, 7}, {-1, 5}})
        list.InsertItemInfo({.item = list.GetRowCount(), .subitem = 0, .image = image, .check = check});
    list.SortByColumn(0, true);
    std::vector<int> order;
    for (int row = 0; row < 4; ++row)
        order.push_back(list.GetItemAtRow(row));
    EXPECT_THAT(order, ElementsAre(3, 2, 1, 0));
}

TEST_F(CReportCtrlTest, TheKeyboardWorksTheHeadings) {
    Fill({"a", "b"});
    auto& header = list.GetHeaderCtrl();
    header.setFocus();
    QTest::keyClick(&header, Qt::Key_Right);
    QTest::keyClick(&header, Qt::Key_Return);
    EXPECT_EQ(list.GetSortColumn(), 1);
    QTest::keyClick(&header, Qt::Key_Left, Qt::ControlModifier);
    EXPECT_THAT(list.GetColumns().GetShown(), ElementsAre(1, 0, 2));
    EXPECT_EQ(list.GetSortColumn(), 1) << "the arrow stays with its column";
    QTest::keyClick(&header, Qt::Key_Delete);
    EXPECT_EQ(list.GetColumns().GetShownCount(), 3) << "columns cannot be removed here";
    list.ModifyReportStyle(0, ReportDragOutColumns);
    QTest::keyClick(&header, Qt::Key_Delete);
    EXPECT_THAT(list.GetColumns().GetShown(), ElementsAre(0, 2));
    EXPECT_EQ(list.GetSortColumn(), -1);
}

TEST_F(CReportCtrlTest, HeadingsAreDragged) {
    auto& header = list.GetHeaderCtrl();
    Drag(header, FindHeading(1), header, QPoint(5, 10));
    EXPECT_THAT(list.GetColumns().GetShown(), ElementsAre(1, 0, 2));
    Drag(header, FindHeading(0), *list.viewport(), QPoint(50, 150));
    EXPECT_EQ(list.GetColumns().GetShownCount(), 3);

    CReportSubItemListCtrl chooser;
    chooser.show();
    list.AttachColumnChooser(&chooser);
    list.ModifyReportStyle(0, ReportDragOutColumns);
    Drag(header, FindHeading(0), *list.viewport(), QPoint(50, 150));
    EXPECT_THAT(list.GetColumns().GetShown(), ElementsAre(0, 2));
    ASSERT_EQ(chooser.count(), 1);
    test::SavePicture(chooser, "list-chooser");
    EXPECT_EQ(chooser.item(0)->text(), "ID");

    Drag(*chooser.viewport(), QPoint(10, 5), header, QPoint(list.GetColumns().GetLeft(1) - 5, 10));
    EXPECT_THAT(list.GetColumns().GetShown(), ElementsAre(0, 1, 2));
    EXPECT_EQ(chooser.count(), 0);
}

TEST_F(CReportCtrlTest, DragsEndWithTheirColumnOrWhenAWindowOpens) {
    auto& header = list.GetHeaderCtrl();
    const auto beginDrag = [&](QPoint start) {
        QTest::mousePress(&header, Qt::LeftButton, {}, start);
        QTest::mouseMove(&header, start + QPoint(15, 0));
    };
    beginDrag(FindHeading(1));
    EXPECT_EQ(QWidget::keyboardGrabber(), &header);
    QDialog box(&list);
    box.setModal(true);
    box.show();
    EXPECT_TRUE(test::ProcessEventsUntil([] { return !QWidget::keyboardGrabber(); }));
    box.close();

    beginDrag(FindHeading(1));
    const QPoint beside(list.GetColumns().GetTotalWidth() + 5, 10);
    QTest::mouseClick(&header, Qt::LeftButton, {}, beside); // though nobody has told of its end
    EXPECT_THAT(list.GetColumns().GetShown(), ElementsAre(0, 1, 2));

    beginDrag({150, 10}); // the first divider
    list.DeactivateColumn(0);
    QTest::mouseMove(&header, {100, 10});
    EXPECT_EQ(list.GetColumns()[1].width, 150);
    beginDrag(FindHeading(1));
    list.DeactivateColumn(1);
    QTest::mouseRelease(&header, Qt::LeftButton, {}, FindHeading(0));
    EXPECT_THAT(list.GetColumns().GetShown(), ElementsAre(2));

    CReportSubItemListCtrl chooser;
    chooser.show();
    chooser.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&chooser));
    list.AttachColumnChooser(&chooser);
    QTest::mousePress(chooser.viewport(), Qt::LeftButton, {}, QPoint(10, 5));
    box.show();
    EXPECT_TRUE(test::ProcessEventsUntil([&] { return !chooser.isActiveWindow(); }));
    const QPoint onHeader = chooser.viewport()->mapFromGlobal(header.mapToGlobal(FindHeading(0)));
    QTest::mouseMove(chooser.viewport(), onHeader);
    QTest::mouseRelease(chooser.viewport(), Qt::LeftButton, {}, onHeader);
    EXPECT_EQ(list.GetColumns().GetShownCount(), 1);
    box.close();

    list.DeactivateColumn(2);
    for (const int key : {Qt::Key_Left, Qt::Key_Right, Qt::Key_Delete, Qt::Key_Return})
        QTest::keyClick(&header, Qt::Key(key));
    EXPECT_EQ(list.GetColumns().GetLeft(1), 0);
}

TEST_F(CReportCtrlTest, TheOwnerMayTakeRightClicksOnHeadings) {
    class MenuOwner : public ReportListener {
        bool OnHeaderRClick(int definition) override { return definition == 1; }
    } menuOwner;
    list.SetListener(menuOwner);
    for (const auto& [position, isTaken] : {std::pair(0, false), {1, true}}) {
        const QPoint point = FindHeading(position);
        QContextMenuEvent event(QContextMenuEvent::Mouse, point, list.GetHeaderCtrl().mapToGlobal(point));
        QCoreApplication::sendEvent(&list.GetHeaderCtrl(), &event);
        EXPECT_EQ(event.isAccepted(), isTaken);
    }
}

TEST_F(CReportCtrlTest, DividersSizeTheirColumn) {
    auto& header = list.GetHeaderCtrl();
    Drag(header, QPoint(150, 10), header, QPoint(190, 10));
    EXPECT_EQ(list.GetColumns()[0].width, 190);

    QTest::mouseDClick(&header, Qt::LeftButton, {}, QPoint(190, 10));
    EXPECT_EQ(list.GetColumns()[0].width, 190) << "there are no rows to fit";
    Fill({"a", "a much longer text than the other"});
    QTest::mouseDClick(&header, Qt::LeftButton, {}, QPoint(190, 10));
    const int needed = QFontMetrics(list.font()).horizontalAdvance("a much longer text than the other");
    EXPECT_GE(list.GetColumns()[0].width, needed + 12);
    EXPECT_LE(list.GetColumns()[0].width, needed + 20);

    list.DefineColumn(3, {.minimumWidth = 50, .maximumWidth = 80});
    EXPECT_EQ(list.GetColumns()[3].width, ReportColumns::defaultWidth);
    for (const auto& [asked, given] : {std::pair(10, 50), {60, 60}, {500, 80}}) {
        list.SetColumnWidth(3, asked);
        EXPECT_EQ(list.GetColumns()[3].width, given);
    }
}

TEST_F(CReportCtrlTest, TabLeadsFromListToListAndBackOverTheHeadings) {
    QWidget window;
    QHBoxLayout row(&window);
    CReportCtrl *const first = new CReportCtrl(nullptr, 0), *const second = new CReportCtrl(nullptr, 0);
    for (CReportCtrl* each : {first, second})
        row.addWidget(each);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    first->setFocus();
    const std::pair<Qt::Key, const QWidget*> steps[] = {{Qt::Key_Tab, second},
                                                        {Qt::Key_Backtab, &second->GetHeaderCtrl()},
                                                        {Qt::Key_Tab, second},
                                                        {Qt::Key_Backtab, &second->GetHeaderCtrl()},
                                                        {Qt::Key_Backtab, first}};
    for (const auto& [key, expected] : steps) {
        QTest::keyClick(QApplication::focusWidget(), key);
        EXPECT_EQ(QApplication::focusWidget(), expected);
    }
}

TEST_F(CReportCtrlTest, TypingEditsTheCellWithTheFocus) {
    struct {
        int key;
        const char* typed;
        int end;
        const char* text;
    } const cases[] = {
        {Qt::Key_A, "b", Qt::Key_Return, "ab"},       {Qt::Key_Backspace, "", Qt::Key_Tab, "a"},
        {Qt::Key_Return, "c", Qt::Key_Return, "ac"},  {Qt::Key_X, "yz", Qt::Key_Escape, "ac"},
        {Qt::Key_Return, "|", Qt::Key_Return, "ac|"},
    };
    StartCellEditing();
    for (const auto& step : cases) {
        if (step.key == Qt::Key_A || step.key == Qt::Key_X)
            QTest::keyClicks(&list, step.key == Qt::Key_A ? "a" : "x");
        else
            Press(step.key);
        ASSERT_TRUE(list.IsEditing());
        QTest::keyClicks(GetEditor(), step.typed);
        QTest::keyClick(GetEditor(), Qt::Key(step.end));
        EXPECT_FALSE(list.IsEditing());
        EXPECT_TRUE(list.hasFocus());
        EXPECT_EQ(list.GetCellText(0, 0), step.text);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

TEST_F(CReportCtrlTest, ASecondClickEditsAndAClickElsewhereStores) {
    StartCellEditing();
    Click(0);
    ASSERT_TRUE(list.IsEditing());
    QTest::keyClicks(GetEditor(), "son");
    Click(1);
    EXPECT_EQ(list.GetCellText(0, 0), "Smithson");

    Click(1);
    owner.TakeLog();
    for (const int key : {Qt::Key_Up, Qt::Key_PageUp, Qt::Key_Down, Qt::Key_PageDown})
        QTest::keyPress(GetEditor(), Qt::Key(key));
    EXPECT_THAT(owner.TakeLog(), IsEmpty()) << "The selection stays behind the editor.";
    list.EndEdit(true);

    owner.vetoesEdit = true;
    Click(1);
    ASSERT_TRUE(list.IsEditing());
    list.EndEdit(true);
    EXPECT_EQ(list.GetCellText(1, 0), "Jones");
    list.SetItemInfo({.item = 1, .state = ReportReadOnly});
    EXPECT_FALSE(list.BeginEdit(1, 0));
    EXPECT_FALSE(list.BeginEdit(0, 1)) << "a cell without text";
    EXPECT_TRUE(list.BeginEdit(0, 0)) << "the list is closed during an edit";
}

TEST_F(CReportCtrlTest, TheOwnerMayHelpWithTheText) {
    class Helper : public ReportListener {
        bool OnBeginEdit(structEDITNOTIFY& edit) override {
            edit.hasButton = true;
            return false;
        }
        bool OnEditButton(structEDITNOTIFY& edit) override {
            edit.text += " from a list";
            return true;
        }
    } helper;
    StartCellEditing();
    list.SetListener(helper);
    Click(0);
    auto* const button = list.findChild<QPushButton*>();
    ASSERT_TRUE(button);
    test::SavePicture(list, "list-edit");
    QTest::mouseClick(button, Qt::LeftButton);
    QTest::keyClick(GetEditor(), Qt::Key_Down, Qt::AltModifier);
    QTest::keyClick(GetEditor(), Qt::Key_Return);
    EXPECT_EQ(list.GetCellText(0, 0), "Smith from a list from a list");
}

TEST_F(CReportCtrlTest, PointsAreFound) {
    Fill({"a", "b"});
    list.SetImageLists(5005);
    list.SetItemInfo({.item = 0, .subitem = 1, .text = "text", .image = 1, .check = TickedBox, .previewHeight = 30});
    auto options = list.GetReportOptions();
    options.previews = true;
    options.checkSize = QSize(10, 10);
    list.SetReportOptions(options);
    const int y = FindCell(0).y();
    struct {
        QPoint point;
        unsigned flags;
        int item;
        int subitem;
    } const cases[] = {
        {{150 + 10, y}, ReportHitImage, 0, 1},
        {{150 + 6 + 16 + 6 + 5, y}, ReportHitCheck, 0, 1},
        {{150 + 6 + 16 + 6 + 10 + 6 + 5, y}, ReportHitText, 0, 1},
        {{298, y}, ReportHitNowhere, 0, 1},
        {{480, y}, ReportHitNowhere, 0, -1},
        {{20, FindCell(1).y() - 15}, ReportHitPreview, 0, 0},
        {{20, 250}, ReportHitNowhere, noItem, 0},
        {{20, -5}, ReportHitAbove, noItem, -1},
        {{-1, 999}, ReportHitBelow | ReportHitLeft, noItem, -1},
    };
    for (const auto& step : cases) {
        const auto hit = list.HitTest(step.point);
        EXPECT_EQ(hit.flags, step.flags) << step.point.x() << ", " << step.point.y();
        EXPECT_EQ(hit.item, step.item) << step.point.x() << ", " << step.point.y();
        EXPECT_EQ(hit.subitem, step.subitem) << step.point.x() << ", " << step.point.y();
    }
}

TEST_F(CReportCtrlTest, RowsAndCellsGiveRoomToTheirParts) {
    Fill({"a", "b"});
    const auto getRowHeight = [this] { return FindCell(1).y() - FindCell(0).y(); };
    const int plainHeight = getRowHeight();
    list.ModifyReportStyle(0, ReportHorizontalGrid);
    EXPECT_EQ(getRowHeight(), plainHeight + 1);

    list.SetImageLists(5005);
    list.SetItemInfo({.item = 0, .subitem = 0, .image = 1, .check = TickedBox});
    list.SetColumnWidth(0, 30);
    const int y = FindCell(0).y();
    EXPECT_EQ(list.HitTest({10, y}).flags, ReportHitImage);
    EXPECT_EQ(list.HitTest({25, y}).flags, ReportHitNowhere) << "neither check mark nor text fit beside the image";
}

TEST_F(CReportCtrlTest, TheWheelScrollsRowsOrPages) {
    FillNumbers(200);
    const auto turn = [this](int angle) {
        QWheelEvent event({50, 50}, list.viewport()->mapToGlobal(QPointF(50, 50)), {}, {0, angle}, {}, {},
                          Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(list.viewport(), &event);
    };
    turn(-120);
    EXPECT_TRUE(IsScrolledTo(3));
    for (int part = 0; part < 3; ++part)
        turn(40);
    EXPECT_TRUE(IsScrolledTo(0));

    auto& settings = platform::RegistryStore::Of(platform::RegistryRoot::CurrentUser);
    settings.CreateKey("Control Panel\\Desktop");
    settings.Write("Control Panel\\Desktop", "WheelScrollLines", {platform::RegistryType::String, "-1"});
    turn(-120);
    EXPECT_GT(list.verticalScrollBar()->value(), 5);
    settings.DeleteTree("Control Panel");
}

TEST_F(CReportCtrlTest, ATipShowsWhatTheCellCutsOff) {
    Fill({"a text that is far too long for the column that it is in", "short"});
    list.ModifyReportStyle(0, ReportCellTips);
    auto* const tip = list.findChild<CReportTipCtrl*>();
    ASSERT_TRUE(tip);
    QTest::mouseMove(list.viewport(), FindCell(0));
    EXPECT_TRUE(tip->isVisible());
    test::SavePicture(*tip, "list-tip");
    QTest::mouseMove(list.viewport(), FindCell(0) + QPoint(9, 0));
    EXPECT_TRUE(tip->isVisible());
    QTest::mouseMove(list.viewport(), FindCell(1));
    EXPECT_FALSE(tip->isVisible());
    QTest::mouseMove(list.viewport(), FindCell(0));
    EXPECT_TRUE(tip->isVisible());
    Press(Qt::Key_Down);
    EXPECT_FALSE(tip->isVisible());
}

TEST_F(CReportCtrlTest, TheOwnerDrawsPreviewsAndCells) {
    class Painter : public ReportListener {
    public:
        void OnDrawPreview(const structDRAWNOTIFY& draw) override { draw.painter.fillRect(draw.rect, Qt::green); }
        bool OnCustomDrawSubItem(const structDRAWNOTIFY& draw) override {
            if (draw.info.subitem == 1)
                draw.painter.fillRect(draw.rect, Qt::red);
            return draw.info.subitem == 1;
        }
    } painter;
    Fill({"a", "b"});
    list.SetListener(painter);
    auto options = list.GetReportOptions();
    options.previews = true;
    list.SetReportOptions(options);
    list.SetItemInfo({.item = 0, .previewHeight = 40, .state = ReportCustomDraw});
    const QImage picture = list.viewport()->grab().toImage();
    const auto colourAt = [&](int x, int y) { return picture.pixelColor(QPoint(x, y) * picture.devicePixelRatio()); };
    const int y = FindCell(0).y();
    EXPECT_EQ(colourAt(160, y), QColor(Qt::red));
    EXPECT_EQ(colourAt(160, y + 30), QColor(Qt::green));
    EXPECT_NE(colourAt(160, FindCell(1).y()), QColor(Qt::red));
}

TEST_F(CReportCtrlTest, ALongValueDoesNotHideTheNextOne) {
    Fill({""});
    const auto show = [&](const std::string& text) {
        list.SetItemInfo({.item = 0, .subitem = 0, .text = text});
        return list.viewport()->grab().toImage();
    };
    EXPECT_NE(show("No allergies are known of this patient\\Iodine"),
              show("No allergies are known of this patient\\Latex"));
}

TEST_F(CReportCtrlTest, LooksLikeAToolForTheDay) {
    test::SavePicture(list, "list-empty");
    list.resize(900, 420);
    list.DefineColumn(0, {.caption = "P", .width = 60, .showsCaption = true});
    list.DefineColumn(4, {.caption = "Age", .width = 60, .alignment = Qt::AlignRight});
    list.ActivateColumn(0, 0);
    list.ActivateColumn(4, 4);
    list.SetImageLists(5005);
    const char* names[] = {"Hofmann^Anna", "Ørsted^Søren", "Παπαδόπουλος^Γιώργος", "山田^太郎",
                           "Nguyễn^Thị Minh Khai Phương Thảo"};
    for (int item = 0; item < 40; ++item) {
        list.InsertItemInfo(
            {.item = item, .subitem = 1, .text = names[item % 5], .state = item % 7 == 3 ? ReportItalic : 0u});
        list.SetItemInfo({.item = item, .subitem = 0, .image = 1 + item % 5, .check = item % 8});
        list.SetCellText(item, 2, "PID-" + std::to_string(10482 + item * 37));
        list.SetCellText(item, 3, item % 3 ? "CT Thorax mit Kontrastmittel" : "MR Knie rechts");
        list.SetCellText(item, 4, std::to_string(20 + item));
    }
    list.ModifyReportStyle(0, ReportShadeOddRows | ReportVerticalGrid | ReportShowSelectionAlways);
    list.SortByColumn(2, true);
    Click(3);
    Click(5, Qt::ShiftModifier);
    Press(Qt::Key_Down, Qt::ControlModifier);
    test::SavePicture(list, "list-focus");
    list.GetHeaderCtrl().setFocus(Qt::TabFocusReason);
    test::SavePicture(list, "list-header-focus");
    list.ModifyReportStyle(0, ReportFixedRow | ReportHorizontalGrid | ReportGridToBottom | ReportCellFocus);
    list.SetItemInfo({.item = fixedItem, .subitem = 1, .text = "Filter"});
    list.setFocus();
    Click(2, Qt::NoModifier, 1);
    test::SavePicture(list, "list-cells");
}
