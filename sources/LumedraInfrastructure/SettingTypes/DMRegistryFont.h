#pragma once

#include "LumedraInfrastructure/SettingTypes/DMFontSetting.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"

// Stores a font as a key of its own, named as the setting, with a value for each of its fields.
class DMRegistryFont : public DMRegistry {
public:
    // The setting must outlive the persister.
    DMRegistryFont(const std::string& ownersKey, DMFontSetting& setting, bool perUser)
        : DMRegistry(ownersKey + '\\' + setting.GetName(), {}, perUser), setting(setting) {}

    bool Write() override;
    bool Read() override; // a font that lacks a field is none

private:
    DMFontSetting& setting;
};
