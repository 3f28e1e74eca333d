#pragma once

#include "LumedraInfrastructure/Settings/SingleSettings.h"
#include "LumedraSettings/StoredSettings.h"

#include <optional>
#include <string>
#include <vector>

// Settings without a dialog, as people name them: "Ortho/Template Directory".

// A single one, or an element of a list, whose definition has stars in its place.
struct NamedSetting {
    const SettingDefinition* definition;
    std::string key, name;
};

std::string GetName(const NamedSetting& setting);

NamedSetting FindSetting(const std::string& name); // in any case; throws when there is none
std::optional<NamedSetting> FindKnownSetting(const std::string& name);
void RequireAllowed(const NamedSetting& setting, const SettingValue& value); // else throws what it may have
std::vector<NamedSetting> GetNamedSettings(); // lists with their stars, and then what they hold

std::string ReadSetting(const NamedSetting& setting); // or its default
// What a user may have besides the machine is changed by administrators for all, by others for themselves.
void ChangeSetting(const NamedSetting& setting, const std::string& value);
void ResetSetting(const NamedSetting& setting);
