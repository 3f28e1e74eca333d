#pragma once

#include "LumedraInfrastructure/SettingTypes/DMBooleanSetting.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"

// Stores a flag as a DWORD: 0 is false, all others are true.
class DMRegistryBoolean : public DMRegistry {
public:
    // The setting must outlive the persister.
    DMRegistryBoolean(std::string subKey, DMBooleanSetting& setting, bool perUser)
        : DMRegistry(std::move(subKey), setting.GetName(), perUser), setting(setting) {}

    bool Write() override;
    bool Read() override;

private:
    DMBooleanSetting& setting;
};
