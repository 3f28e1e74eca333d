#include "Platform/Dialogs/Dialog.h"

#include "Platform/Commands/CommandTarget.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Dialogs/ChildForm.h"
#include "Platform/Dialogs/IpAddressEdit.h"
#include "Platform/Dialogs/NumberEdit.h"
#include "Support/Desktop.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedFileDialogs.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QDateEdit>
#include <QDoubleSpinBox>
#include <QGroupBox>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QScrollBar>
#include <QSlider>
#include <QTest>
#include <QTextEdit>
#include <QWindow>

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

TEST(Dialog, HasItsWholeHeightWhenItIsPlaced) {
    class ListDialog : public Dialog {
    public:
        ListDialog() : Dialog("Long") { SetContent(Group("List", New<QListWidget>(5705))); }

    private:
        bool OnInitDialog() override {
            Control(5705)->setMinimumHeight(400);
            return true;
        }
    };
    ListDialog dialog;
    dialog.show();
    const int height = dialog.height();
    QCoreApplication::processEvents();
    EXPECT_EQ(dialog.height(), height);
}

TEST(Dialog, ScrollsWhereTheScreenIsTooSmall) {
    class HighDialog : public Dialog {
    public:
        HighDialog() : Dialog("High") {
            SetContent(Column({New<QLineEdit>(5641), New<QListWidget>(5642), New<QLineEdit>(5643)}));
            Control(5642)->setMinimumHeight(2 * screen()->availableSize().height());
        }
        bool OnInitDialog() override {
            Control(firstFocus)->setFocus();
            return false;
        }
        int firstFocus = 5641;
    };
    HighDialog dialog;
    dialog.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    EXPECT_LE(dialog.height(), dialog.screen()->availableSize().height());
    const auto isSeen = [&](int id) { return !dialog.Control(id)->visibleRegion().isEmpty(); };
    EXPECT_TRUE(isSeen(5641) && isSeen(IDOK) && !isSeen(5643));
    EXPECT_EQ(GetTabOrder(dialog, {5641, 5642, 5643, IDOK}), (std::vector{5641, 5642, 5643, IDOK}));
    dialog.Control(5643)->setFocus();
    EXPECT_TRUE(isSeen(5643) && isSeen(IDOK));

    HighDialog other;
    other.firstFocus = 5643;
    other.show();
    EXPECT_EQ(other.focusWidget(), other.Control(5643));
}

TEST(Dialog, F1OpensTheHelp) {
    struct Program : CommandTarget {
        const CommandMap& GetCommandMap() const override {
            static const CommandMap map(CommandTarget::GetCommandMap(), {{command::HelpTopics, &Program::OnHelp}});
            return map;
        }
        void OnHelp() { ++helpCount; }
        int helpCount = 0;
    } program;
    CommandTarget* const former = SetApplicationTarget(&program);
    ServerDialog dialog;
    dialog.show();
    QTest::keyClick(dialog.Control(5644), Qt::Key_F1);
    EXPECT_EQ(program.helpCount, 1);
    EXPECT_TRUE(dialog.isVisible());
    SetApplicationTarget(former);
}

TEST(Dialog, DropDownListsInAGroupShowTheirEntries) {
    class ChoiceDialog : public Dialog {
    public:
        ChoiceDialog() : Dialog("Choice") {
            SetContent(Group("Operator", New<QComboBox>(5607)));
            FillCombo(5607, {{"IsEqual", 0}, {"Contains", 1}, {"IsNot", 2}}, 0);
        }
    };
    ChoiceDialog dialog;
    dialog.show();
    auto& combo = *dialog.Control<QComboBox>(5607);
    combo.showPopup();
    EXPECT_GE(combo.view()->viewport()->height(), 3 * combo.view()->sizeHintForRow(0));
    combo.hidePopup();
}

TEST(Dialog, AListScrollsToItsEndWhenItsScrollBarIsDragged) {
    class ListDialog : public Dialog {
    public:
        ListDialog() : Dialog("Sizes") {
            auto* const list = New<QListWidget>(5607);
            for (int size = 40; size < 100; ++size)
                list->addItem(QString::number(size));
            SetContent(Row({list}));
        }
    };
    ListDialog dialog;
    dialog.show();
    QScrollBar& bar = *dialog.Control<QListWidget>(5607)->verticalScrollBar();
    const int middle = bar.width() / 2;
    QTest::mousePress(&bar, Qt::LeftButton, {}, {middle, 10});
    QTest::mouseMove(&bar, {middle, dialog.Control(5607)->height()});
    QTest::mouseRelease(&bar, Qt::LeftButton, {}, {middle, bar.height() - 1});
    EXPECT_EQ(bar.value(), bar.maximum());
    EXPECT_GT(bar.height(), dialog.Control(5607)->height() * 9 / 10);
}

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
        test::ScriptedDialogs user{{[&](Dialog& shown) {
            shown.Control<QLineEdit>(5673)->setValidator(nullptr);
            shown.Control<QLineEdit>(5673)->setText(entry);
            shown.Control<QLineEdit>(5644)->setText("LATER");
            Click(shown, IDOK);
            EXPECT_TRUE(shown.isVisible()) << entry;
            EXPECT_EQ(QApplication::focusWidget(), shown.Control(5673));
            EXPECT_EQ(test::GetFieldNote(shown), "Please enter a whole number between 0 and 65535.");
            test::SavePicture(shown, "refused-number");
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_1);
            EXPECT_EQ(test::GetFieldNote(shown), "") << "The note goes when the user goes on.";
            Click(shown, IDCANCEL);
        }}};
        EXPECT_EQ(dialog.DoModal(), IDCANCEL);
        EXPECT_EQ(dialog.port, 104);
        EXPECT_EQ(dialog.title, "DMLWS") << "The exchange ends at the first bad number.";
    }
}

TEST(Dialog, TakesWhatIsCopiedFromElsewhereWithoutTheBlanksAroundIt) {
    ServerDialog dialog;
    test::ScriptedDialogs user{{[](Dialog& shown) {
        for (const auto& [id, copied] : {std::pair(5702, " 10.0.0.7\n"), {5673, "11112 \n"}, {5644, "\tORTHANC "}}) {
            QApplication::clipboard()->setText(copied);
            shown.Control(id)->setFocus();
            QTest::keySequence(shown.Control(id), QKeySequence::SelectAll);
            QTest::keySequence(shown.Control(id), QKeySequence::Paste);
        }
        EXPECT_EQ(shown.Control<IpAddressEdit>(5702)->GetAddress(), (IpAddressEdit::Address{10, 0, 0, 7}));
        Click(shown, IDOK);
    }}};
    EXPECT_EQ(dialog.DoModal(), IDOK);
    EXPECT_EQ(dialog.port, 11112);
    EXPECT_EQ(dialog.title, "ORTHANC");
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
        {[](Dialog& shown) { shown.EndDialog(0); }, 0},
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
    EXPECT_EQ(dialog.Control(5702), QApplication::focusWidget()) << "The first control has the focus.";
    EXPECT_EQ(GetTabOrder(dialog, {IDCANCEL, 5644, IDOK, 5702, 5673}),
              (std::vector<int>{5702, 5673, 5644, IDOK, IDCANCEL}));
}

namespace {

// One control of each kind.
class PrinterDialog : public Dialog {
public:
    PrinterDialog() : Dialog("Printer") {
        SetContent(Grid({
            {"Notes:", New<QTextEdit>(1001)},
            {"Darkness:", New<QSlider>(1002)},
            {"Margin:", New<QDoubleSpinBox>(1003)},
            {"Serviced:", New<QDateEdit>(1004)},
            {"Zoom:", New<QLineEdit>(1005)},
            {New<QCheckBox>(1006, "Copies"), New<NumberEdit>(1007)},
            {"Paper:", New<QComboBox>(1008)},
            {"Folder:", Row({New<QLineEdit>(1009), New<QPushButton>(1010, "...")})},
        }));
        Bind(1001, notes);
        Bind(1002, darkness, 0, 99);
        Bind(1003, margin);
        Bind(1004, serviced);
        Bind(1005, zoom, 0.1F, 10.0F);
        Bind(1007, copies, 1, 9);
        FillCombo(1008, {{"A4", 9}, {"Letter", 1}}, 1);
        OnClick(1006, [this] { Enable({1007}, Control<QCheckBox>(1006)->isChecked()); });
        OnClick(1010, [this] { BrowseInto(1009, FileDialogKind::Folder, "Select a folder"); });
        Enable({1007}, false);
    }

    std::string notes = "Third floor\n& cellar";
    int darkness = 40;
    double margin = 2.5;
    std::string serviced = "2026-01-31";
    float zoom = 0.35F;
    int copies = 0; // which no copy ever had
    int paper = 0;
    bool refusesToClose = false;

private:
    void OnOK() override {
        paper = GetChosen(1008).value_or(0);
        Dialog::OnOK();
    }
    void OnCancel() override {
        if (!refusesToClose)
            Dialog::OnCancel();
    }
};

} // namespace

TEST(Dialog, TakesOverTheValuesOfEveryKindOfControl) {
    PrinterDialog dialog;
    test::ScriptedFileDialogs files({"C:\\prints"});
    test::ScriptedDialogs user{{[](Dialog& shown) {
        test::SavePicture(shown, "printer-dialog");
        EXPECT_EQ(shown.Control<QSlider>(1002)->value(), 40);
        EXPECT_EQ(shown.Control<QDoubleSpinBox>(1003)->value(), 2.5);
        EXPECT_EQ(shown.Control<QDateEdit>(1004)->date(), QDate(2026, 1, 31));
        shown.Control<QSlider>(1002)->setValue(41);
        shown.Control<QDateEdit>(1004)->setDate({2026, 2, 1});
        shown.Control<QComboBox>(1008)->setCurrentText("A4");
        Click(shown, 1010);
        EXPECT_EQ(shown.Control<QLineEdit>(1009)->text(), "C:\\prints");

        EXPECT_EQ(shown.Control<QLineEdit>(1005)->text(), "0.35");
        for (const char* const zoom : {"", "x", "0", "10.1", "nan"}) {
            shown.Control<QLineEdit>(1005)->setText(zoom);
            Click(shown, IDOK);
            EXPECT_EQ(test::GetFieldNote(shown), "Please enter a number between 0.1 and 10.") << zoom;
        }
        shown.Control<QLineEdit>(1005)->setText("1.25");
        Click(shown, 1006);
        Click(shown, IDOK);
        EXPECT_EQ(test::GetFieldNote(shown), "Please enter a whole number between 1 and 9.");
        Click(shown, 1006);
        Click(shown, IDOK); // nobody can correct a field that is disabled
    }}};
    EXPECT_EQ(dialog.DoModal(), IDOK);
    EXPECT_EQ(dialog.notes, "Third floor\n& cellar");
    EXPECT_EQ(dialog.darkness, 41);
    EXPECT_EQ(dialog.margin, 2.5);
    EXPECT_EQ(dialog.serviced, "2026-02-01");
    EXPECT_EQ(dialog.zoom, 1.25);
    EXPECT_EQ(dialog.copies, 0);
    EXPECT_EQ(dialog.paper, 9);
}

TEST(Dialog, TheCloseBoxDoesNotGetPastADialogThatRefusesToClose) {
    PrinterDialog dialog;
    dialog.refusesToClose = true;
    test::ScriptedDialogs user{{[](Dialog& shown) {
        shown.windowHandle()->close();
        EXPECT_TRUE(shown.isVisible());
        QTest::keyClick(&shown, Qt::Key_Escape);
        EXPECT_TRUE(shown.isVisible());
        shown.EndDialog(IDOK);
    }}};
    EXPECT_EQ(dialog.DoModal(), IDOK);
}

TEST(Dialog, RefusesToBindWhatHasNoText) {
    class PictureDialog : public Dialog {
    public:
        PictureDialog() : Dialog("Picture") {
            SetContent(New<QFrame>(5702));
            Bind(5702, picture);
        }
        std::string picture;
    };
    EXPECT_THROW(PictureDialog(), std::logic_error);
}

TEST(Dialog, RefusesTwoControlsOfOneNumber) {
    class NamesDialog : public Dialog {
    public:
        NamesDialog() : Dialog("Names") { SetContent(Row({New<QLineEdit>(5644), New<QLineEdit>(5644)})); }
    };
    EXPECT_THROW(NamesDialog(), std::logic_error);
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
