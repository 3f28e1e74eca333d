#pragma once

#include "LumedraInfrastructure/Settings/RegistryKey.h"

#include <string>
#include <variant>
#include <vector>

// What the settings of a user or of the machine hold, whatever it is for. Keys are told without their common beginning.

using SettingValue = std::variant<DWORD, std::string, std::vector<std::string>, std::vector<BYTE>>;

std::vector<std::string> GetStoredKeys(platform::RegistryRoot root); // each before those below it
std::vector<std::string> GetStoredNames(platform::RegistryRoot root, const std::string& key);
std::optional<SettingValue> ReadStored(platform::RegistryRoot root, const std::string& key, const std::string& name);

// These throw what the user has to know when it could not be done.
void Store(platform::RegistryRoot root, const std::string& key, const std::string& name, const SettingValue& value);
void DeleteStored(platform::RegistryRoot root, const std::string& key, const std::string& name);
void RequireDone(int result);
