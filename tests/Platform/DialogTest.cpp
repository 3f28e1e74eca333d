#include "Platform/Dialog.h"

#include "Platform/ChildForm.h"
#include "Platform/IpAddressEdit.h"
#include "Platform/NumberEdit.h"
#include "Support/Desktop.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>

#include <gtest/gtest.h>

using namespace platform;

namespace {

class ServerDialog : public Dialog {
public:
    ServerDialog() : Dialog("Modality Worklist Server Location") {
        SetContent(Grid({
            {"IP Address:", New<IpAddressEdit>(5702)},
            {"Port Number:", New<NumberEdit>(5673)},
            {"Application Entity Title:", New<QLineEdit>(5644)},
        }));
        Bind(5673, port, 0, 65535);
        Bind(5644, title);
    }

    int port = 104;
    std::string title = "DMLWS";

private:
    bool OnInitDialog() override {
        Control<IpAddressEdit>(5702)->SetAddress({127, 0, 0, 1});
        return Dialog::OnInitDialog();
    }
};

class BarcodeDialog : public Dialog {
public:
    BarcodeDialog() : Dialog("Configure Barcode Reader") {
        SetContent(Column({
            Group("PACS Profile Configuration :", {New<QRadioButton>(5814, "Show Image Viewer After Query"),
                                                   New<QRadioButton>(5816, "Show Worklist Viewer After Query")}),
            Group("DICOM Query Type :",
                  {New<QRadioButton>(5813, "Patient ID"), New<QRadioButton>(5783, "Accession Number"),
                   New<QRadioButton>(5784, "Accession Number from DMWLS"),
                   New<QCheckBox>(5570, "Show relevant studies")}),
            New<QCheckBox>(5573, "Start Dictation"),
            Group("Barcode Use:", Grid({
                                      {New<QRadioButton>(5826, "Use the first "), New<NumberEdit>(5654), "characters"},
                                      {New<QRadioButton>(5827, "Use the last "), New<NumberEdit>(5663), "characters"},
                                      {New<QRadioButton>(5825, "Use All")},
                                  })),
        }));
        BindChoice({5814, 5816}, viewer);
        BindChoice({5813, 5783, 5784}, queryType);
        Bind(5573, startDictation);
        BindChoice({5825, 5826, 5827}, use);
    }

    int viewer = 1;
    int queryType = 1;
    bool startDictation = true;
    int use = 0;
};

void Click(const Dialog& dialog, int id) {
    dialog.Control<QAbstractButton>(id)->click();
}

std::vector<int> GetTabOrder(Dialog& dialog, const std::vector<int>& ids) {
    std::vector<int> order;
    for (std::size_t step = 0; step < ids.size(); ++step) {
        for (const int id : ids) {
            QWidget* const focused = QApplication::focusWidget();
            if (dialog.Control(id) == focused || dialog.Control(id)->isAncestorOf(focused))
                order.push_back(id);
        }
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    }
    return order;
}

} // namespace

TEST(Dialog, ShowsTheMembersAndTakesThemOverWithOk) {
    ServerDialog dialog;
    test::ScriptedDialogs user{{[](Dialog& shown) {
        test::SavePicture(shown, "server-dialog");
        EXPECT_EQ(shown.Control<QLineEdit>(5673)->text(), "104");
        shown.Control<QLineEdit>(5673)->setText("65535");
        shown.Control<QLineEdit>(5644)->setText("WORKLIST & CO");
        Click(shown, IDOK);
    }}};
    EXPECT_EQ(dialog.DoModal(), IDOK);
    EXPECT_EQ(dialog.port, 65535);
    EXPECT_EQ(dialog.title, "WORKLIST & CO");
}

TEST(Dialog, StaysOpenWithANumberThatCannotBeReadOrIsOutOfRange) {
    for (const char* const entry : {"", "65536", "99999999999999999999", "-1", "12a"}) {
        ServerDialog dialog;
        test::ScriptedMessageBoxes boxes{IDOK};
        test::ScriptedDialogs user{{[&](Dialog& shown) {
            shown.Control<QLineEdit>(5673)->setValidator(nullptr);
            shown.Control<QLineEdit>(5673)->setText(entry);
            shown.Control<QLineEdit>(5644)->setText("LATER");
            Click(shown, IDOK);
            EXPECT_TRUE(shown.isVisible()) << entry;
            EXPECT_EQ(QApplication::focusWidget(), shown.Control(5673));
            Click(shown, IDCANCEL);
        }}};
        EXPECT_EQ(dialog.DoModal(), IDCANCEL);
        EXPECT_EQ(dialog.port, 104);
        EXPECT_EQ(dialog.title, "DMLWS") << "The exchange ends at the first bad number.";
        EXPECT_EQ(boxes.Texts(), std::vector<std::string>{"Please enter a whole number between 0 and 65535."});
    }
}

TEST(Dialog, GroupsOfRadioButtonsAreIndependentAndExchangeTheirIndex) {
    BarcodeDialog dialog;
    test::ScriptedDialogs user{{[](Dialog& shown) {
        test::SavePicture(shown, "barcode-dialog");
        EXPECT_TRUE(shown.Control<QRadioButton>(5783)->isChecked());
        Click(shown, 5827);
        Click(shown, 5814);
        Click(shown, 5573);
        Click(shown, IDOK);
    }}};
    EXPECT_EQ(dialog.DoModal(), IDOK);
    EXPECT_EQ(dialog.viewer, 0);
    EXPECT_EQ(dialog.queryType, 1);
    EXPECT_FALSE(dialog.startDictation);
    EXPECT_EQ(dialog.use, 2);
}

TEST(Dialog, EscapeAndTheCloseBoxCancelAndEnterPressesTheDefaultButton) {
    const std::pair<test::ScriptedDialogs::Step, int> cases[] = {
        {[](Dialog& shown) {
             QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
             (void)shown;
         },
         IDCANCEL},
        {[](Dialog& shown) { shown.close(); }, IDCANCEL},
        {[](Dialog& shown) { QTest::keyClick(shown.Control(5644), Qt::Key_Return); }, IDOK},
        {[](Dialog& shown) { shown.EndDialog(100); }, 100},
    };
    for (const auto& [step, result] : cases) {
        ServerDialog dialog;
        test::ScriptedDialogs user{{step}};
        EXPECT_EQ(dialog.DoModal(), result);
    }
}

TEST(Dialog, TabLeadsThroughTheControlsInTheOrderInWhichTheyAreSeen) {
    ServerDialog dialog;
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    EXPECT_TRUE(dialog.Control(5702)->isAncestorOf(QApplication::focusWidget())) << "The first control has the focus.";
    for (int octet = 0; octet < 3; ++octet)
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
    EXPECT_EQ(GetTabOrder(dialog, {IDCANCEL, 5644, IDOK, 5702, 5673}),
              (std::vector<int>{5702, 5673, 5644, IDOK, IDCANCEL}));
}

TEST(Dialog, FindsControlsByNumberAndClass) {
    const ServerDialog dialog;
    EXPECT_NE(dialog.Control<QLineEdit>(5644), nullptr);
    EXPECT_EQ(dialog.Control<QPushButton>(5644), nullptr);
    EXPECT_EQ(dialog.Control(9999), nullptr);
}

TEST(Dialog, ReadOnlyShowsInTheCaptionAndDisablesOk) {
    ServerDialog dialog;
    dialog.MarkReadOnly();
    EXPECT_EQ(dialog.windowTitle(), "Modality Worklist Server Location - read only");
    EXPECT_FALSE(dialog.Control(IDOK)->isEnabled());
}

namespace {

class TextForm : public ChildForm {
public:
    TextForm(QWidget& place, int id) : ChildForm(place) { SetContent(New<QLineEdit>(id)); }
};

class HostDialog : public Dialog {
public:
    HostDialog() : Dialog("Custom Query") {
        SetContent(Row({Group("Selected DICOM Types", {New<QListWidget>(5636)}), New<QGroupBox>(5959)}));
        for (const int id : {1, 2})
            forms.push_back(new TextForm(*Control(5959), id));
    }

    bool PreTranslateKey(QKeyEvent& event) override {
        seenKeys.push_back(event.key());
        return event.key() == Qt::Key_Tab;
    }

    std::vector<TextForm*> forms;
    std::vector<int> seenKeys;
};

} // namespace

TEST(ChildForm, KeepsNumbersOfItsOwnAndLeavesEnterToTheDialog) {
    HostDialog dialog;
    test::ScriptedDialogs user{{[&](Dialog& shown) {
        const QSize size = shown.size();
        EXPECT_FALSE(dialog.forms[0]->isVisible());
        dialog.forms[1]->show();
        EXPECT_EQ(shown.size(), size);
        EXPECT_EQ(dialog.forms[1]->Control(IDOK), nullptr);
        QTest::keyClick(dialog.forms[1]->Control(2), Qt::Key_Return);
    }}};
    EXPECT_EQ(dialog.DoModal(), IDOK);
}

TEST(Dialog, SeesKeysBeforeItsControlsDo) {
    HostDialog dialog;
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    dialog.forms[0]->show();
    QWidget* const edit = dialog.forms[0]->Control(1);
    edit->setFocus();
    QTest::keyClick(edit, Qt::Key_A);
    QTest::keyClick(edit, Qt::Key_Tab);
    EXPECT_EQ(dialog.seenKeys, (std::vector<int>{Qt::Key_A, Qt::Key_Tab}));
    EXPECT_EQ(QApplication::focusWidget(), edit) << "A key that was dealt with goes no further.";
}
