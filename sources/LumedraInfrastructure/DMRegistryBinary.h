#pragma once

#include "LumedraInfrastructure/DMBinarySetting.h"
#include "LumedraInfrastructure/DMRegistry.h"

// Stores a block of bytes. Reading always answers false: such blocks are for others.
class DMRegistryBinary : public DMRegistry {
public:
    // The setting must outlive the persister.
    DMRegistryBinary(std::string subKey, const DMBinarySetting& setting, bool perUser)
        : DMRegistry(std::move(subKey), setting.GetName(), perUser), setting(setting) {}

    bool Write() override { return WriteValue(setting.GetValue()); }
    bool Read() override { return false; }

private:
    const DMBinarySetting& setting;
};
