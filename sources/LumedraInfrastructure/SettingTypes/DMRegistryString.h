#pragma once

#include "LumedraInfrastructure/SettingTypes/DMStringSetting.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"

// Stores a text.
class DMRegistryString : public DMRegistry {
public:
    // The setting must outlive the persister.
    DMRegistryString(std::string subKey, DMStringSetting& setting, bool perUser)
        : DMRegistry(std::move(subKey), setting.GetName(), perUser), setting(setting) {}

    bool Write() override;
    bool Read() override;

private:
    DMStringSetting& setting;
};
