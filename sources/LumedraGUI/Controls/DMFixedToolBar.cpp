#include "LumedraGUI/Controls/DMFixedToolBar.h"

#include "LumedraGUI/Resources/CommandNames.h"
#include "LumedraGUI/Resources/StoredRecords.h"
#include "Platform/Commands/CommandActions.h"
#include "Platform/Texts/Resources.h"
#include "Platform/Texts/StringTable.h"

#include <QAction>
#include <QToolButton>

namespace {

constexpr int separatorWidth = 6;
constexpr int smallestButtonWidth = 56;

bool BeginsWith(const DMFixedToolBar::Buttons& buttons, const DMFixedToolBar::Buttons& first) {
    return first.size() <= buttons.size() &&
           std::equal(first.begin(), first.end(), buttons.begin(), [](const auto& one, const auto& other) {
               return one.command == other.command && one.hidden == other.hidden;
           });
}

} // namespace

DMFixedToolBar::DMFixedToolBar(platform::CommandActions& actions, const platform::ToolBarButtons& resource,
                               QWidget* parent)
    : QToolBar(QString::fromStdString(platform::LoadString(resource.caption)), parent), actions(actions) {
    setObjectName(QString::number(resource.control));
    setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    for (const unsigned command : resource.commands) {
        DMCmdCombiEx button;
        button.command = command;
        button.style = command ? 0 : DMCmdCombiEx::separatorStyle;
        button.image = command ? numberOfImages++ : separatorWidth;
        button.text = GetCommandName(command);
        button.hidden = !resource.areShownAtFirst;
        buttons.push_back(button);
    }
    ShowButtons();
}

void DMFixedToolBar::ApplyButtons(const Buttons& wanted) {
    Buttons result;
    const auto isIn = [](const Buttons& list, unsigned command) {
        return std::ranges::find(list, command, &DMCmdCombiEx::command) != list.end();
    };
    for (const DMCmdCombiEx& button : wanted)
        if (button.command == 0 || (isIn(buttons, button.command) && !isIn(result, button.command)))
            result.push_back(button);
    for (const DMCmdCombiEx& button : buttons)
        if (button.command != 0 && !isIn(result, button.command))
            result.push_back(button);
    buttons = std::move(result);
    ShowButtons();
}

std::string DMFixedToolBar::FormatButtons() const {
    std::vector<std::vector<unsigned>> records;
    for (const DMCmdCombiEx& button : buttons)
        records.push_back({button.command, static_cast<unsigned>(button.image), button.style, button.hidden ? 1u : 0u});
    return StoredRecords::Format(records);
}

DMFixedToolBar::Restored DMFixedToolBar::RestoreButtons(const std::string& text) {
    const auto stored = StoredRecords::Parse(text, 4);
    if (!stored.count)
        return Restored::NoCount;
    if (stored.records.size() != *stored.count)
        return Restored::NotComplete;
    const auto lastImage = static_cast<unsigned>(std::max(numberOfImages - 1, 0));
    Buttons wanted;
    for (const auto& record : stored.records) {
        DMCmdCombiEx button;
        button.command = record[0];
        button.image = button.command ? static_cast<int>(std::min(record[1], lastImage)) : separatorWidth;
        button.style = button.command ? record[2] : record[2] | DMCmdCombiEx::separatorStyle;
        button.text = GetCommandName(button.command);
        button.hidden = record[3] != 0;
        wanted.push_back(button);
    }
    if (!BeginsWith(buttons, wanted))
        ApplyButtons(wanted);
    return Restored::Yes;
}

void DMFixedToolBar::ShowButtons() {
    clear();
    for (const DMCmdCombiEx& button : buttons) {
        if (button.hidden)
            continue;
        if (button.command == 0) {
            addSeparator();
            continue;
        }
        QAction* const action = actions.Get(button.command);
        action->setIconText(QString::fromStdString(button.text));
        addAction(action);
        QWidget* const widget = widgetForAction(action);
        widget->setMinimumWidth(std::max(smallestButtonWidth, widget->sizeHint().width()));
    }
}
