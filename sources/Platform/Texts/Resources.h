#pragma once

#include "Platform/Commands/KeyCodes.h"

#include <set>
#include <string>
#include <vector>

// The numbered menus, tool bars and keys, as they are before the program fills or the user changes them.
namespace platform {

// What menus show for a command: "&" stands before its letter, and its usual key after a tab. Empty when no menu has
// it.
std::string LoadMenuText(unsigned command);

std::set<unsigned> LoadCommands(); // all that a menu, a button or a key may have

struct MenuItem {
    unsigned command = 0; // 0: a popup or a separator
    std::string text;
    std::vector<MenuItem> items; // of a popup

    bool IsSeparator() const { return command == 0 && text.empty(); }
};

std::vector<MenuItem> LoadMenu(unsigned menu); // empty when there is none with this number

struct ToolBarButtons {
    unsigned control = 0;
    unsigned bitmap = 0; // tool bars are looked up by the number of their pictures
    unsigned caption = 0;
    std::vector<unsigned> commands; // 0: a separator
    bool areShownAtFirst = true;    // before the user chooses
};

ToolBarButtons LoadToolBarButtons(unsigned bitmap); // all 0 when there is none with this number

// The keys of all windows.
AcceleratorTable LoadAccelerators();

} // namespace platform
