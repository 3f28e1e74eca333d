#include "Platform/Dialogs/DateEdit.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QTest>

#include <gtest/gtest.h>

using platform::DateEdit;

TEST(DateEdit, TakesDatesAsPeopleTypeAndPasteThem) {
    const struct {
        const char* form;
        const char* typed;
        const char* shown;
        bool isDate;
    } cases[] = {
        {"dd-MM-yyyy", "06-02-2015", "06-02-2015", true}, {"dd-MM-yyyy", "6.2.2015", "06-02-2015", true},
        {"dd-MM-yyyy", "06022015", "06-02-2015", true},   {"dd-MM-yyyy", "20150206", "06-02-2015", true},
        {"dd-MM-yyyy", "2015-02-06", "06-02-2015", true}, {"MM/dd/yyyy", "02/06/2015", "02/06/2015", true},
        {"yyyy-MM-dd", "2015/2/6", "2015-02-06", true},   {"dd-MM-yyyy", "06-02-15", "06-02-15", false},
        {"dd-MM-yyyy", "06-02", "06-02", false},          {"dd-MM-yyyy", "31-02-2015", "31-02-2015", false},
    };
    for (const auto& [form, typed, shown, isDate] : cases)
        for (const bool isPasted : {false, true}) {
            SCOPED_TRACE(typed);
            DateEdit edit(form);
            edit.SetDate({2026, 12, 25});
            edit.selectAll(); // as when the user comes with Tab
            if (isPasted) {
                QGuiApplication::clipboard()->setText(typed);
                QTest::keyClick(&edit, Qt::Key_V, Qt::ControlModifier);
            } else {
                QTest::keyClicks(&edit, typed);
            }
            QTest::keyClick(&edit, Qt::Key_Return);
            EXPECT_EQ(edit.text().toStdString(), shown);
            EXPECT_EQ(edit.GetDate(), isDate ? QDate(2015, 2, 6) : QDate());
        }
}

TEST(DateEdit, IsCorrectedInTheMiddleAndByArrows) {
    DateEdit edit("dd-MM-yyyy");
    edit.SetDate({2015, 2, 6});
    edit.setCursorPosition(5); // behind the month
    QTest::keyClick(&edit, Qt::Key_Backspace);
    QTest::keyClicks(&edit, "3");
    EXPECT_EQ(edit.GetDate(), QDate(2015, 3, 6));
    QTest::keyClick(&edit, Qt::Key_Up);
    EXPECT_EQ(edit.text().toStdString(), "07-03-2015");
}

TEST(DateEdit, DigitsAloneAreNoDateOfTheMiddleAges) {
    DateEdit edit("dd-MM-yyyy");
    QTest::keyClicks(&edit, "20101210");
    EXPECT_EQ(edit.GetDate(), QDate(2010, 12, 10));
}
