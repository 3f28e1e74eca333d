#pragma once

#include "Platform/Commands/KeyCodes.h"
#include "Platform/Texts/Resources.h"

#include <QObject>

#include <map>
#include <optional>
#include <set>

class QAction;
class QKeyEvent;
class QWidget;

namespace platform {

class CommandTarget;

// The actions of one window, one for each command number. Menus, tool bars and keys share them, so that they always
// show the same state, which they get from the chain of command targets.
class CommandActions : public QObject {
public:
    CommandActions(QWidget& window, CommandTarget& target);

    // Made on first use, with the menu text, the prompt, the tool tip and the picture of the command.
    QAction* Get(unsigned id);

    // Appends the items to a menu or menu bar.
    void FillMenu(QWidget& menu, const std::vector<MenuItem>& items);

    // A command without an entry loses its key. Of two commands with the same key the first in the table has it.
    void SetAccelerators(const AcceleratorTable& table);

    // Asks for the state of all commands. The application does it after and before what the user does, and some times a
    // second while other things happen.
    void Update();

    void Execute(unsigned id); // unless it is disabled

    std::optional<unsigned> FindCommand(const QKeyEvent& event) const; // that has the key

    // Starts the command of a key of the keypad, which Qt takes for the key of the same name elsewhere.
    bool ExecuteKeypadCommand(const QKeyEvent& event);

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    void Update(unsigned id, QAction& action);

    QWidget& window;
    CommandTarget& target;
    std::map<unsigned, QAction*> actions;
    AcceleratorTable accelerators;
    bool keypadKeyIsFree = false; // no control wants the key that is being pressed
    std::set<unsigned> failing;   // commands whose update handler has thrown, and has been reported for it
};

} // namespace platform
