#pragma once

#include "ReportListControl/CReportCtrl.h"
#include "ReportListControl/CReportHeaderCtrl.h"

#include <QTest>

#include <gtest/gtest.h>
#include <string>
#include <vector>

// Writes down what it is told, and answers as the test wants.
class ListOwner : public ReportListener {
public:
    bool OnItemChanging(const structREPORTNOTIFY& change) override { return change.item == vetoedItem; }
    void OnItemChanged(const structREPORTNOTIFY& change) override {
        log.push_back((change.state & ReportSelected ? "+" : "-") + std::to_string(change.item));
    }
    void OnSelectionDone() override { log.push_back("done"); }
    bool OnLButtonDblClk(const structREPORTNOTIFY& click) override {
        log.push_back("open " + std::to_string(click.item));
        return true;
    }
    void OnItemDeleted(const structREPORTNOTIFY& deleted) override {
        log.push_back("deleted " + std::to_string(deleted.itemData));
    }
    bool OnEndEdit(const structEDITNOTIFY&) override { return vetoesEdit; }

    std::vector<std::string> TakeLog() { return std::exchange(log, {}); }

    int vetoedItem = noItem;
    bool vetoesEdit = false;

private:
    std::vector<std::string> log;
};

// A window with a list of three columns and some rows, ready for the user.
template <class List>
class ReportListFixture : public testing::Test {
protected:
    explicit ReportListFixture(DWORD style = 0) : list(nullptr, style) {
        for (const char* caption : {"Name", "ID", "Study"})
            list.DefineColumn(list.GetColumns().GetCount(), {.caption = caption, .width = 150});
        for (int definition = 0; definition < 3; ++definition)
            list.ActivateColumn(definition, definition);
        list.SetListener(owner);
        list.resize(500, 300);
        list.show();
        list.activateWindow();
        list.setFocus();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&list));
    }

    void Fill(const std::vector<std::string>& names) {
        for (const auto& name : names) {
            const int item = list.InsertItemInfo({.item = list.GetRowCount(), .subitem = 0, .text = name});
            list.SetItemInfo({.item = item, .itemData = item + 100});
        }
    }
    void FillNumbers(int count) {
        std::vector<std::string> names;
        for (int number = 0; number < count; ++number)
            names.push_back("row " + std::to_string(number));
        Fill(names);
    }

    QPoint FindCell(int row, int position = 0) {
        for (int y = 0; y < list.viewport()->height(); ++y)
            if (const QPoint point(list.GetColumns().GetLeft(position) + 20, y); list.HitTest(point).row == row)
                return point + QPoint(0, 4);
        ADD_FAILURE() << "row " << row << " is not on the screen";
        return {};
    }
    void Click(int row, Qt::KeyboardModifiers modifiers = Qt::NoModifier, int position = 0) {
        QTest::mouseClick(list.viewport(), Qt::LeftButton, modifiers, FindCell(row, position));
    }
    void Press(int key, Qt::KeyboardModifiers modifiers = Qt::NoModifier) {
        QTest::keyClick(&list, Qt::Key(key), modifiers);
    }
    void ClickHeading(int position) {
        QTest::mouseClick(&list.GetHeaderCtrl(), Qt::LeftButton, {}, FindHeading(position));
    }
    QPoint FindHeading(int position) { return {list.GetColumns().GetLeft(position) + 20, 10}; }
    void Drag(QWidget& from, QPoint start, QWidget& to, QPoint end) {
        QTest::mousePress(&from, Qt::LeftButton, {}, start);
        for (const QPoint point : {start + QPoint(15, 0), from.mapFromGlobal(to.mapToGlobal(end))})
            QTest::mouseMove(&from, point);
        QTest::mouseRelease(&from, Qt::LeftButton, {}, from.mapFromGlobal(to.mapToGlobal(end)));
    }

    std::vector<std::string> GetColumnTexts(int definition = 0) const {
        std::vector<std::string> texts;
        for (int row = 0; row < list.GetRowCount(); ++row)
            texts.push_back(list.GetCellText(list.GetItemAtRow(row), definition).value_or("-"));
        return texts;
    }

    ListOwner owner;
    List list;
};
