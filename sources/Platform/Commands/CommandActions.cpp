#include "Platform/Commands/CommandActions.h"

#include "Platform/Commands/CommandTarget.h"
#include "Platform/Commands/HandlerGuard.h"
#include "Platform/Drawing/Picture.h"
#include "Platform/Texts/StringTable.h"

#include <QAction>
#include <QKeyEvent>
#include <QMenu>

namespace platform {

namespace {

bool IsKeypadCode(std::uint16_t virtualKey) {
    return virtualKey >= 96 && virtualKey <= 111;
}

std::uint8_t GetModifierFlags(const QKeyEvent& event) {
    std::uint8_t flags = 0;
    for (const auto& [modifier, flag] : {std::pair(Qt::ShiftModifier, FSHIFT), std::pair(Qt::ControlModifier, FCONTROL),
                                         std::pair(Qt::AltModifier, FALT)}) {
        if (event.modifiers().testFlag(modifier))
            flags |= flag;
    }
    return flags;
}

// Menu texts name the usual key after a tab. Menus show the present key by themselves.
QString WithoutKey(const std::string& text) {
    return QString::fromStdString(text).section('\t', 0, 0);
}

} // namespace

CommandActions::CommandActions(QWidget& window, CommandTarget& target) : window(window), target(target) {
    window.installEventFilter(this);
}

QAction* CommandActions::Get(unsigned id) {
    QAction*& action = actions[id];
    if (action)
        return action;

    // The text of a command is "prompt\ntool tip". One for each entry of a list, such as the profiles, has none.
    const QString text = QString::fromStdString(FindString(id).value_or(""));
    const qsizetype end = text.lastIndexOf('\n');
    const QString toolTip = end < 0 ? QString() : text.mid(end + 1).trimmed();
    const QString menuText = WithoutKey(LoadMenuText(id));

    action = new QAction(Picture(id).GetIcon(), menuText.isEmpty() ? toolTip : menuText, this);
    action->setIconText(toolTip);
    action->setStatusTip(text.left(end));
    action->setToolTip(toolTip);
    connect(action, &QAction::triggered, this, [this, id] { Execute(id); });
    window.addAction(action);
    return action;
}

void CommandActions::FillMenu(QWidget& menu, const std::vector<MenuItem>& items) {
    for (const MenuItem& item : items) {
        if (item.command != 0) {
            QAction* const action = Get(item.command);
            menu.addAction(action);
            // The text may differ between menus, and the one that stays gets its own back.
            connect(&menu, &QObject::destroyed, action, [action, text = action->text()] { action->setText(text); });
            action->setText(WithoutKey(item.text));
        } else if (item.IsSeparator()) {
            auto* const separator = new QAction(&menu);
            separator->setSeparator(true);
            menu.addAction(separator);
        } else {
            auto* const popup = new QMenu(QString::fromStdString(item.text), &menu);
            FillMenu(*popup, item.items);
            menu.addAction(popup->menuAction());
        }
    }
}

void CommandActions::SetAccelerators(const AcceleratorTable& table) {
    std::map<unsigned, QList<QKeySequence>> keys;
    QList<QKeySequence> used;
    accelerators = table;
    for (const Accelerator& accelerator : table) {
        for (const QKeySequence& sequence : ToKeySequences(accelerator)) {
            if (used.contains(sequence))
                continue;
            used.append(sequence);
            keys[accelerator.command].append(sequence);
        }
    }
    for (const auto& [id, sequences] : keys)
        Get(id);
    for (const auto& [id, action] : actions)
        action->setShortcuts(keys[id]);
}

void CommandActions::Update() {
    for (const auto& [id, action] : actions)
        Update(id, *action);
}

void CommandActions::Execute(unsigned id) {
    RunGuarded([&] {
        if (GetCommandState(target, id).enabled)
            target.OnCmdMsg(id);
    });
}

void CommandActions::Update(unsigned id, QAction& action) {
    CommandState state{.id = id};
    const auto ask = [&] { state = GetCommandState(target, id); };
    if (failing.contains(id)) {
        // Asked again with every idle pass: one report is enough.
        try {
            ask();
            failing.erase(id);
        } catch (const std::exception&) {
            state.enabled = false;
        }
    } else if (!RunGuarded(ask)) {
        failing.insert(id);
        state.enabled = false;
    }

    action.setEnabled(state.enabled);
    action.setCheckable(state.checked.has_value());
    action.setChecked(state.checked.value_or(false));
    action.setIconVisibleInMenu(!action.isCheckable()); // the tick takes its place
    if (state.text)
        action.setText(WithoutKey(*state.text));
}

std::optional<unsigned> CommandActions::FindCommand(const QKeyEvent& event) const {
    constexpr std::uint8_t modifiers = FSHIFT | FCONTROL | FALT;
    const std::uint16_t key = ToVirtualKey(event);
    const auto found = std::ranges::find_if(accelerators, [&](const Accelerator& accelerator) {
        return accelerator.key == key && (accelerator.flags & modifiers) == GetModifierFlags(event);
    });
    return key != 0 && found != accelerators.end() ? std::optional(found->command) : std::nullopt;
}

bool CommandActions::ExecuteKeypadCommand(const QKeyEvent& event) {
    if (!std::exchange(keypadKeyIsFree, false))
        return false;
    const auto command = FindCommand(event);
    if (command)
        Execute(*command);
    return command.has_value();
}

bool CommandActions::eventFilter(QObject* object, QEvent* event) {
    // Before a key is pressed Qt asks the control with the focus, and the windows around it, whether they want it for
    // themselves. It comes here when no control does; taking it keeps it from the keys outside the keypad.
    if (object == &window && event->type() == QEvent::ShortcutOverride) {
        keypadKeyIsFree = IsKeypadCode(ToVirtualKey(static_cast<const QKeyEvent&>(*event)));
        if (keypadKeyIsFree) {
            event->accept();
            return true;
        }
    }
    return QObject::eventFilter(object, event);
}

} // namespace platform
