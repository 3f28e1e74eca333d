#include "LumedraGUI/Dialogs/Searches/DMSearchFilterListSubDialog.h"

#include "Platform/Dialogs/Dialog.h"
#include "Support/Desktop.h"

#include <QApplication>
#include <QGroupBox>
#include <QListWidget>
#include <QTest>
#include <QToolButton>

#include <gmock/gmock.h>

using namespace testing;

namespace {

using Texts = std::vector<std::string>;

class ModalitiesDialog : public platform::Dialog {
public:
    explicit ModalitiesDialog(const Texts& modalities) : Dialog("Navigation") {
        SetContent(New<QGroupBox>(5959, "Modalities"));
        form = new DMSearchFilterListSubDialog(*Control(5959), modalities);
        form->show();
        show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(this));
    }

    QListWidget& List() const { return *form->Control<QListWidget>(5719); }
    void Click(int id) const { QTest::mouseClick(form->Control(id), Qt::LeftButton); }
    void Select(const std::vector<int>& rows) const {
        List().clearSelection();
        for (const int row : rows)
            List().item(row)->setSelected(true);
    }
    static void Type(const char* text, Qt::Key end) {
        QTest::keyClicks(QApplication::focusWidget(), text);
        QTest::keyClick(QApplication::focusWidget(), end);
        QCoreApplication::processEvents();
    }

    DMSearchFilterListSubDialog* form;
};

constexpr int newButton = 5517;
constexpr int deleteButton = 5528;
constexpr int upButton = 5545;
constexpr int downButton = 5532;

} // namespace

TEST(DMSearchFilterListSubDialog, MovesTheSelectedEntriesTogether) {
    const struct {
        std::vector<int> selected;
        int button;
        Texts moved;
    } cases[] = {
        {{1, 2}, upButton, {"B", "C", "A", "D"}},      {{1, 2}, downButton, {"A", "D", "B", "C"}},
        {{0, 1}, upButton, {"A", "B", "C", "D"}},      {{0, 2}, upButton, {"A", "C", "B", "D"}},
        {{3}, downButton, {"A", "B", "C", "D"}},       {{}, upButton, {"A", "B", "C", "D"}},
        {{0, 1, 2}, downButton, {"D", "A", "B", "C"}},
    };
    for (const auto& [selected, button, moved] : cases) {
        const ModalitiesDialog dialog({"A", "B", "C", "D"});
        dialog.Select(selected);
        dialog.Click(button);
        EXPECT_EQ(dialog.form->GetValues(), moved);
        EXPECT_EQ(dialog.List().selectedItems().size(), selected.size());
    }
}

TEST(DMSearchFilterListSubDialog, NewEntriesAreTypedAndEmptyOnesGoAgain) {
    const ModalitiesDialog dialog({"CT", "", "MR"});
    dialog.Click(newButton);
    dialog.Type(" US ", Qt::Key_Return);
    dialog.Click(newButton);
    dialog.Type("   ", Qt::Key_Return);
    dialog.Click(newButton);
    dialog.Type("XA", Qt::Key_Escape);
    QTest::mouseDClick(dialog.List().viewport(), Qt::LeftButton, {}, dialog.List().viewport()->rect().bottomLeft());
    QCoreApplication::processEvents();
    dialog.Click(newButton); // while the one before is still empty
    QCoreApplication::processEvents();
    dialog.Type("DX", Qt::Key_Return);
    EXPECT_TRUE(dialog.isVisible()) << "Enter and Escape end the typing, not the dialog.";
    EXPECT_THAT(dialog.form->GetValues(), ElementsAre("CT", "MR", "US", "DX"));
    EXPECT_EQ(dialog.List().count(), 4);
    EXPECT_THAT(dialog.List().selectedItems(), ElementsAre(dialog.List().item(3)));
    test::SavePicture(const_cast<ModalitiesDialog&>(dialog), "value-list");
}

TEST(DMSearchFilterListSubDialog, TheTabKeyLeavesTheTyping) {
    const ModalitiesDialog dialog({});
    dialog.Click(newButton);
    dialog.Type("CT", Qt::Key_Tab);
    EXPECT_THAT(dialog.form->GetValues(), ElementsAre("CT"));
    EXPECT_FALSE(dialog.List().isAncestorOf(QApplication::focusWidget()) || dialog.List().hasFocus());
}

TEST(DMSearchFilterListSubDialog, EntriesAreChangedAndDeleted) {
    const ModalitiesDialog dialog({"CT", "MR", "US", "XA"});
    dialog.List().setCurrentRow(0);
    QTest::keyClick(&dialog.List(), Qt::Key_F2);
    dialog.Type("DX", Qt::Key_Escape);
    QTest::keyClick(&dialog.List(), Qt::Key_F2);
    dialog.Type("PET", Qt::Key_Return);
    dialog.Select({1, 3});
    dialog.Click(deleteButton);
    EXPECT_THAT(dialog.form->GetValues(), ElementsAre("PET", "US"));
}
