#pragma once

#include "LumedraInfrastructure/SettingTypes/DMDWORDSetting.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"

// Stores a number as a DWORD.
class DMRegistryDWORD : public DMRegistry {
public:
    // The value or setting must outlive the persister.
    DMRegistryDWORD(std::string subKey, std::string valueName, DWORD& value, bool perUser)
        : DMRegistry(std::move(subKey), std::move(valueName), perUser), value(value) {}
    DMRegistryDWORD(std::string subKey, DMDWORDSetting& setting, bool perUser)
        : DMRegistryDWORD(std::move(subKey), setting.GetName(), setting.GetValue(), perUser) {}

    bool Write() override { return WriteValue(value); }
    bool Read() override { return ReadValue(value); }

private:
    DWORD& value;
};
