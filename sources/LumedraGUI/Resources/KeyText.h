#pragma once

#include "Platform/Commands/KeyCodes.h"

#include <string>

// What people call a key, such as "NUM0", "F5" or "A"; empty for keys without a name.
std::string GetKeyName(std::uint16_t key);

// "Ctrl Alt " for the flags of an accelerator; empty when it stands for a character.
std::string GetModifierText(std::uint8_t flags);

// Both together: "Ctrl Alt P".
std::string GetKeyText(const platform::Accelerator& accelerator);
