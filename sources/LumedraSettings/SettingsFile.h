#pragma once

#include "Platform/Settings/RegistryStore.h"

#include <string>

// All settings of a user or of the machine as a JSON text, to carry them to other workstations: an object for each key,
// with its values. What belongs to one workstation, such as its title in the network, is left out.
// An import of the text leaves what it does not have, unless it is to restore all as it is now.
std::string ExportSettings(platform::RegistryRoot root, bool isToRestoreAll = false);

// Takes the place of what is stored for the same things. What is wrong with the text is thrown, and then nothing has
// changed.
void ImportSettings(platform::RegistryRoot root, const std::string& text);
