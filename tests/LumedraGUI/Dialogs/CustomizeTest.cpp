#include "LumedraGUI/Dialogs/Workstation/DMKeyFetchDlg.h"
#include "LumedraGUI/Dialogs/Workstation/DMTBMenuKeysDlg.h"
#include "Platform/Commands/FrameWindowCommandIds.h"
#include "Platform/Commands/ImageViewerCommandIds.h"
#include "Platform/Commands/WorkListCommandIds.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Texts/Resources.h"
#include "Platform/Windows/FrameWindow.h"
#include "Support/Desktop.h"
#include "Support/ScriptedDialogs.h"
#include "Support/ScriptedMessageBoxes.h"

#include <QComboBox>
#include <QListWidget>
#include <QPushButton>
#include <QTest>

#include <gmock/gmock.h>

using namespace testing;
using platform::Accelerator;
using platform::FALT;
using platform::FCONTROL;
using platform::FSHIFT;
using platform::FVIRTKEY;

namespace {

constexpr unsigned workflowBitmap = 7005;

void Choose(const platform::Form& form, int list, unsigned command) {
    auto& commands = *form.Control<QListWidget>(list);
    for (int row = 0; row < commands.count(); ++row)
        if (commands.item(row)->data(Qt::UserRole).toUInt() == command)
            return commands.setCurrentRow(row);
    ADD_FAILURE() << "The list has no command " << command;
}

std::vector<unsigned> GetCommands(const platform::Form& form, int list) {
    std::vector<unsigned> commands;
    for (int row = 0; row < form.Control<QListWidget>(list)->count(); ++row)
        commands.push_back(form.Control<QListWidget>(list)->item(row)->data(Qt::UserRole).toUInt());
    return commands;
}

} // namespace

class CustomizeTest : public Test {
protected:
    // The user presses "New" and these keys.
    void PressNewKeys(std::vector<std::pair<int, Qt::KeyboardModifiers>> keys) {
        const test::ScriptedDialogs user({[&](platform::Dialog& capture) {
            for (const auto& [key, modifiers] : keys)
                QTest::keyPress(&capture, static_cast<Qt::Key>(key), modifiers);
        }});
        page.Control<QPushButton>(5515)->click();
    }
    Accelerator Find(unsigned command) const {
        const auto& table = page.GetAccelerators();
        const auto found = std::ranges::find(table, command, &Accelerator::command);
        return found == table.end() ? Accelerator() : *found;
    }

    QWidget place;
    ShortcutKeysPage page{place, platform::LoadAccelerators()};
};

TEST_F(CustomizeTest, AKeyGoesFromOneCommandToAnother) {
    const test::ScriptedMessageBoxes warning({platform::IDOK});
    Choose(page, 5706, command::StudyHistoryLayout);                                          // which no menu has
    PressNewKeys({{Qt::Key_Control, Qt::ControlModifier}, {Qt::Key_I, Qt::ControlModifier}}); // that of "Invert"
    page.Control<QPushButton>(5514)->click();
    EXPECT_EQ(Find(command::StudyHistoryLayout), (Accelerator{FVIRTKEY | FCONTROL, 'I', command::StudyHistoryLayout}));
    EXPECT_EQ(Find(command::Invert), (Accelerator{0, 0, command::Invert}));
    EXPECT_EQ(platform::GetControlText(*page.Control(5661)), "Ctrl I");
    // Escape leads out of full screen besides F11 with Shift.
    EXPECT_THAT(page.GetAccelerators(), Contains(Accelerator{FVIRTKEY, 27, command::NormalViewing}));
}

TEST_F(CustomizeTest, WhoLeavesTheDialogForANewKeyWithEscapeDoesNotAssignIt) {
    Choose(page, 5706, command::StudyHistoryLayout);
    PressNewKeys({{Qt::Key_Escape, {}}});
    EXPECT_FALSE(page.Control(5514)->isEnabled());
    PressNewKeys({{Qt::Key_Escape, Qt::ControlModifier}});
    EXPECT_TRUE(page.Control(5514)->isEnabled());
}

TEST_F(CustomizeTest, HangingProtocolsCanHaveAKeyThatHadNone) {
    const auto commands = GetCommands(page, 5706);
    EXPECT_THAT(commands, IsSupersetOf({command::FirstHangingProtocolKey, command::LastHangingProtocolKey}));
}

// Shift, Ctrl and Alt may be pressed one after the other.
TEST_F(CustomizeTest, KeysThatTypeTextNeedControlOrAlt) {
    const struct {
        std::vector<std::pair<int, Qt::KeyboardModifiers>> keys;
        Accelerator expected;
    } cases[] = {
        {{{Qt::Key_A, {}},
          {Qt::Key_A, Qt::ShiftModifier},
          {Qt::Key_Alt, Qt::AltModifier},
          {Qt::Key_A, Qt::AltModifier}},
         {FVIRTKEY | FSHIFT | FALT, 'A'}},
        {{{Qt::Key_Space, Qt::ControlModifier}, {Qt::Key_F12, {}}, {Qt::Key_F5, {}}}, {FVIRTKEY | FCONTROL, 116}},
        {{{Qt::Key_F1, {}}, {Qt::Key_Shift, Qt::ShiftModifier}, {Qt::Key_F1, Qt::ShiftModifier}},
         {FVIRTKEY | FSHIFT, 112}},
        {{{Qt::Key_Escape, {}}}, {FVIRTKEY, 27}},
    };
    for (const auto& [keys, expected] : cases) {
        std::optional<Accelerator> pressed;
        DMKeyFetchDlg dialog(nullptr);
        const test::ScriptedDialogs user({[&, &keys = keys](platform::Dialog& capture) {
            for (const auto& [key, modifiers] : keys)
                QTest::keyPress(&capture, static_cast<Qt::Key>(key), modifiers);
        }});
        EXPECT_EQ(dialog.DoModal(), platform::IDOK);
        EXPECT_EQ(dialog.GetKeyCombination(), expected);
    }
}

TEST(ToolBarButtonsPage, ShowsWhatTheUserChooses) {
    platform::FrameWindow window;
    DMFixedToolBar bar(window.GetActions(), platform::LoadToolBarButtons(workflowBitmap), nullptr);
    QWidget place;
    const ToolBarButtonsPage page(place, {{workflowBitmap, &bar}});
    EXPECT_THAT(page.BuildToolBarButtonMap(), IsEmpty());

    Choose(page, 5710, command::Refresh);
    page.Control<QPushButton>(5512)->click(); // remove
    Choose(page, 5706, 0);
    page.Control<QPushButton>(5510)->click(); // add a separator at the end
    page.Control<QPushButton>(5513)->click(); // and move it up
    const auto shown = GetCommands(page, 5710);
    EXPECT_THAT(GetCommands(page, 5706), UnorderedElementsAre(command::Refresh, 0u));

    bar.ApplyButtons(page.BuildToolBarButtonMap().at(workflowBitmap));
    std::vector<unsigned> buttons;
    for (const auto& button : bar.GetButtons())
        if (!button.hidden)
            buttons.push_back(button.command);
    EXPECT_EQ(buttons, shown);
    EXPECT_EQ(bar.GetButtons().back().command, command::Refresh); // hidden, to be had again
    EXPECT_EQ(std::ranges::count(buttons, 0u), 4);
}
