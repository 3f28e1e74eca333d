#include "LumedraGUI/Dialogs/Workstation/ShortcutKeysPage.h"

#include "LumedraGUI/Controls/CommandList.h"
#include "LumedraGUI/Dialogs/Workstation/DMKeyFetchDlg.h"
#include "LumedraGUI/Resources/CommandNames.h"
#include "LumedraGUI/Resources/KeyText.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Dialogs/ControlText.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/Resources.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {

constexpr int commandList = 5706, currentKeysEdit = 5661, newButton = 5515, newKeysEdit = 5660, assignButton = 5514,
              ownerEdit = 5707, descriptionLabel = 5913;

bool IsSameKey(const platform::Accelerator& one, const platform::Accelerator& other) {
    constexpr std::uint8_t combination = static_cast<std::uint8_t>(~platform::FNOINVERT);
    return one.key == other.key && (one.flags & combination) == (other.flags & combination);
}

} // namespace

ShortcutKeysPage::ShortcutKeysPage(QWidget& place, platform::AcceleratorTable table)
    : ChildForm(place), accelerators(std::move(table)), commands(New<CommandList>(commandList)) {
    auto* const keys = Grid({
        {"Current keys:", New<QLineEdit>(currentKeysEdit)},
        {"New keys:", New<QLineEdit>(newKeysEdit), New<QPushButton>(newButton, "&New...")},
        {"Assigned to:", New<QLineEdit>(ownerEdit), New<QPushButton>(assignButton, "&Assign")},
    });
    for (const int id : {currentKeysEdit, newKeysEdit, ownerEdit}) {
        Control<QLineEdit>(id)->setReadOnly(true);
        Control(id)->setFocusPolicy(Qt::NoFocus);
    }
    auto* const description = New<QLabel>(descriptionLabel);
    description->setWordWrap(true);
    SetContent(Column({"&Commands:", commands, keys, "Description:", description}));
    description->setMinimumHeight(2 * description->fontMetrics().lineSpacing());

    connect(commands, &QListWidget::currentRowChanged, this, platform::Guarded([this] { ShowCommand(); }));
    OnClick(newButton, [this] { CaptureKey(); });
    OnClick(assignButton, [this] { Assign(); });
    FillCommands();
}

void ShortcutKeysPage::FillCommands() {
    for (const unsigned id : platform::LoadCommands())
        commands->AddCommand(id);
    commands->sortItems();
    commands->setCurrentRow(0);
}

std::string ShortcutKeysPage::GetKeyTexts(unsigned command) const {
    std::string texts;
    for (const platform::Accelerator& accelerator : accelerators)
        if (accelerator.command == command && accelerator.key != 0)
            texts += (texts.empty() ? "" : ", ") + GetKeyText(accelerator);
    return texts;
}

void ShortcutKeysPage::ShowCommand() {
    newKey = {};
    platform::SetControlText(*Control(currentKeysEdit), GetKeyTexts(commands->GetSelectedCommand()));
    platform::SetControlText(*Control(newKeysEdit), "");
    platform::SetControlText(*Control(ownerEdit), "");
    platform::SetControlText(*Control(descriptionLabel), GetCommandPrompt(commands->GetSelectedCommand()));
    Enable({assignButton}, false);
}

void ShortcutKeysPage::CaptureKey() {
    DMKeyFetchDlg dialog(this);
    if (dialog.DoModal() != platform::IDOK)
        return;
    platform::Accelerator pressed = dialog.GetKeyCombination();
    pressed.command = commands->GetSelectedCommand();
    const unsigned owner = FindOwner(pressed);
    const bool isTaken = owner != 0 && owner != pressed.command;
    constexpr platform::Accelerator escape{platform::FVIRTKEY, 27};
    if (isTaken && IsSameKey(pressed, escape))
        return; // he only wanted to leave that dialog
    newKey = pressed;
    const std::string keyText = GetKeyText(newKey);
    platform::SetControlText(*Control(newKeysEdit), keyText);
    platform::SetControlText(*Control(ownerEdit), isTaken ? GetFullCommandName(owner) : "");
    Enable({assignButton}, true);
    Control(assignButton)->setFocus();
    if (isTaken)
        platform::ShowMessageBox(platform::FormatString(text::KeyInUse, {keyText, GetFullCommandName(owner)}),
                                 platform::MessageBoxIcon::Warning);
}

unsigned ShortcutKeysPage::FindOwner(const platform::Accelerator& key) const {
    const auto found = std::ranges::find_if(accelerators, [&](const auto& other) { return IsSameKey(other, key); });
    return found == accelerators.end() ? 0 : found->command;
}

// The command that had the key is kept without one, else it would get its usual key back at the next start.
void ShortcutKeysPage::Assign() {
    for (platform::Accelerator& accelerator : accelerators)
        if (IsSameKey(accelerator, newKey))
            accelerator.flags = 0, accelerator.key = 0;
    const auto own = std::ranges::find(accelerators, newKey.command, &platform::Accelerator::command);
    if (own == accelerators.end())
        accelerators.push_back(newKey);
    else
        *own = newKey;
    isChanged = true;
    ShowCommand();
    commands->setFocus();
}
