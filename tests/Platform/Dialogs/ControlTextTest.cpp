#include "Platform/Dialogs/ControlText.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>

#include <gtest/gtest.h>

using namespace platform;

TEST(ControlText, ComesBackAsItWasSet) {
    QCheckBox checkBox;
    QGroupBox groupBox;
    QLabel label;
    QLineEdit edit;
    QPlainTextEdit lines;
    QComboBox editable;
    editable.setEditable(true);
    for (QWidget* const control :
         std::initializer_list<QWidget*>{&checkBox, &groupBox, &label, &edit, &lines, &editable}) {
        SetControlText(*control, "DOE & SON");
        EXPECT_EQ(GetControlText(*control), "DOE & SON") << control->metaObject()->className();
    }
    EXPECT_EQ(checkBox.text(), "DOE && SON") << "A single & would mark a letter and not be seen.";
}

TEST(ControlText, ListsSelectTheEntryWithTheTextOrNone) {
    QComboBox combo;
    combo.addItems({"CT", "MR"});
    QListWidget list;
    list.addItems({"CT", "MR"});
    for (QWidget* const control : std::initializer_list<QWidget*>{&combo, &list}) {
        SetControlText(*control, "MR");
        EXPECT_EQ(GetControlText(*control), "MR");
        SetControlText(*control, "mr");
        EXPECT_EQ(GetControlText(*control), "");
    }
}
