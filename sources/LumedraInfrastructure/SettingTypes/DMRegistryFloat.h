#pragma once

#include "LumedraInfrastructure/SettingTypes/DMFloatSetting.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"

// Stores a number as text with six decimals.
class DMRegistryFloat : public DMRegistry {
public:
    // The setting must outlive the persister.
    DMRegistryFloat(std::string subKey, DMFloatSetting& setting, bool perUser)
        : DMRegistry(std::move(subKey), setting.GetName(), perUser), setting(setting) {}

    bool Write() override;
    bool Read() override;

private:
    DMFloatSetting& setting;
};
