#pragma once

#include <span>
#include <string_view>

namespace platform {

// What users see of a command: a line of resources/commands.inc.
struct ShownCommand {
    unsigned command = 0;
    std::string_view menuText;    // "&" stands before its letter, and its usual key after a tab; empty: in no menu
    std::string_view explanation; // "prompt\ntool tip"
    std::string_view picture;
};

std::span<const ShownCommand> GetShownCommands(); // sorted by number

ShownCommand FindShownCommand(unsigned command); // without texts when users see nothing of it

} // namespace platform
