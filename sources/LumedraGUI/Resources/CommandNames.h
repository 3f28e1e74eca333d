#pragma once

#include <string>

// What the status bar tells of a command; for 0 "Separator".
std::string GetCommandPrompt(unsigned command);

// What people call it, as its tool tip does; for 0 "Separator".
std::string GetFullCommandName(unsigned command);

// What its button is called, in few words.
std::string GetCommandName(unsigned command);

// "Edit Hanging Protocols" becomes "HP", "Previous View" becomes "Prev View".
std::string ShortenCommandName(std::string text);
