#include "Platform/Dialogs/TimeEdit.h"

#include <QTest>

#include <gtest/gtest.h>

TEST(TimeEdit, TakesTimesAsPeopleTypeThem) {
    const struct {
        const char* typed;
        const char* shown;
        bool isTime = true;
    } cases[] = {
        {"09:30:15", "09:30:15"},
        {"1:30", "01:30:00"},
        {"1.30", "01:30:00"},
        {"930", "09:30:00"},
        {"0930", "09:30:00"},
        {"093015", "09:30:15"},
        {"17", "17:00:00"},
        {"25:00", "25:00", false},
        {"9:3", "9:3", false},
        {"half nine", "half nine", false},
        {"093015123", "093015123", false},
    };
    for (const auto& [typed, shown, isTime] : cases) {
        platform::TimeEdit edit;
        edit.SetTime({8, 0});
        edit.selectAll(); // as when the user comes with Tab
        QTest::keyClicks(&edit, typed);
        QTest::keyClick(&edit, Qt::Key_Return);
        EXPECT_EQ(edit.text().toStdString(), shown);
        EXPECT_EQ(edit.GetTime().isValid(), isTime) << typed;
    }
}
