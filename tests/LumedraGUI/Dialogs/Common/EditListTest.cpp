#include "LumedraGUI/Dialogs/Common/EditList.h"

#include "LumedraGUI/Dialogs/Common/DMGenericListingDialog.h"
#include "Platform/Dialogs/ControlText.h"
#include "Support/Desktop.h"
#include "Support/ScriptedDialogs.h"

#include <QListWidget>
#include <QPushButton>
#include <QTest>

#include <gmock/gmock.h>

using namespace testing;
using platform::Dialog;

namespace {

constexpr int newButton = 5734;
constexpr int editButton = 5695;
constexpr int deleteButton = 5632;

void Click(const Dialog& dialog, int id) {
    dialog.Control<QPushButton>(id)->click();
}

QListWidget& ListOf(const Dialog& dialog) {
    return *dialog.Control<QListWidget>(5705);
}

std::string InfoOf(const Dialog& dialog) {
    return platform::GetControlText(*dialog.Control(5923)) + ": " + platform::GetControlText(*dialog.Control(5659));
}

class EditListTest : public Test {
protected:
    void Edit(std::vector<test::ScriptedDialogs::Step> steps) {
        const test::ScriptedDialogs user(std::move(steps));
        EditList({.caption = "Printers",
                  .getNames = [this] { return names; },
                  .getDescriptions =
                      [this] {
                          std::vector<std::string> descriptions;
                          for (const std::string& name : names)
                              descriptions.push_back("About " + name);
                          return descriptions;
                      },
                  .mayRemove = [this](const std::string& name) { return name != used; },
                  .remove =
                      [this](const std::string& name) {
                          std::erase(names, name);
                          calls.push_back("remove " + name);
                      },
                  .create =
                      [this] {
                          names.emplace_back("New Printer");
                          calls.emplace_back("create");
                      },
                  .edit = [this](const std::string& name) { calls.push_back("edit " + name); }},
                 nullptr);
    }

    std::vector<std::string> names{"Film", "Paper & Card", "Bitmap"};
    std::vector<std::string> calls;
    std::string used;
};

} // namespace

TEST_F(EditListTest, ComesBackAfterEachObjectUntilTheUserClosesIt) {
    Edit({
        [](Dialog& dialog) {
            EXPECT_EQ(InfoOf(dialog), "Film: About Film");
            ListOf(dialog).setCurrentRow(1);
            EXPECT_EQ(InfoOf(dialog), "Paper & Card: About Paper & Card");
            const QPoint place = ListOf(dialog).visualItemRect(ListOf(dialog).item(1)).center();
            QTest::mouseClick(ListOf(dialog).viewport(), Qt::LeftButton, {}, place);
            QTest::mouseDClick(ListOf(dialog).viewport(), Qt::LeftButton, {}, place);
        },
        [](Dialog& dialog) {
            EXPECT_EQ(ListOf(dialog).currentRow(), 1) << "The user goes on where he was.";
            Click(dialog, newButton);
        },
        [](Dialog& dialog) {
            EXPECT_EQ(ListOf(dialog).count(), 4);
            QTest::keyClick(&ListOf(dialog), Qt::Key_Return);
        },
    });
    EXPECT_THAT(calls, ElementsAre("edit Paper & Card", "create"));
}

TEST_F(EditListTest, RemovesWhatWasDeletedBeforeTheNextDialogOpens) {
    Edit({
        [](Dialog& dialog) {
            ListOf(dialog).setCurrentRow(1);
            Click(dialog, deleteButton);
            EXPECT_EQ(InfoOf(dialog), "Bitmap: About Bitmap") << "The next one is selected.";
            Click(dialog, deleteButton);
            EXPECT_EQ(InfoOf(dialog), "Film: About Film");
            Click(dialog, editButton);
        },
        [](Dialog& dialog) {
            Click(dialog, deleteButton);
            EXPECT_EQ(InfoOf(dialog), "No selection: No information available");
            EXPECT_FALSE(dialog.Control(editButton)->isEnabled() || dialog.Control(deleteButton)->isEnabled());
            EXPECT_TRUE(dialog.Control(newButton)->isEnabled());
            Click(dialog, platform::IDOK);
        },
    });
    EXPECT_THAT(calls, ElementsAre("remove Paper & Card", "remove Bitmap", "edit Film", "remove Film"));
}

TEST_F(EditListTest, WhatOthersUseStaysInTheList) {
    used = "Film";
    Edit({[](Dialog& dialog) {
        Click(dialog, deleteButton);
        EXPECT_EQ(InfoOf(dialog), "Film: About Film");
        EXPECT_EQ(ListOf(dialog).count(), 3);
        Click(dialog, platform::IDOK);
    }});
    EXPECT_THAT(calls, IsEmpty());
}

TEST_F(EditListTest, EscapeForgetsWhatWasDeleted) {
    Edit({[](Dialog& dialog) {
        Click(dialog, deleteButton);
        QTest::keyClick(&ListOf(dialog), Qt::Key_Escape);
    }});
    EXPECT_THAT(calls, IsEmpty());
}

// With LUMEDRA_PICTURES set, this is the place to see how the list looks.
TEST(DMGenericListingDialog, ShowsFewAndManyObjectsAndLongNames) {
    for (const int count : {0, 3, 100}) {
        std::vector<std::string> names, descriptions;
        for (int number = 1; number <= count; ++number) {
            names.push_back("Archive " + std::to_string(number) +
                            (number % 10 == 2 ? " of the radiology department in the old building, first floor" : ""));
            descriptions.push_back("DICOM Archive\r\nARCHIVE@192.168.1." + std::to_string(number) + ":104");
        }
        DMGenericListingDialog dialog("Archive Locations", names, descriptions);
        dialog.show();
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&dialog));
        EXPECT_EQ(ListOf(dialog).count(), count);
        EXPECT_EQ(dialog.GetSelectedName(), count > 0 ? "Archive 1" : "");
        test::SavePicture(dialog, "listing-" + std::to_string(count));
    }
}
