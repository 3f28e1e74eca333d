#pragma once

#include "LumedraInfrastructure/SettingTypes/DMStringVectorSetting.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"

// Stores a list of texts as one value. Empty texts are left out: the stored form has no place for them.
class DMRegistryStringVector : public DMRegistry {
public:
    // The setting must outlive the persister.
    DMRegistryStringVector(std::string subKey, DMStringVectorSetting& setting, bool perUser)
        : DMRegistry(std::move(subKey), setting.GetName(), perUser), setting(setting) {}

    bool Write() override;
    bool Read() override;

private:
    DMStringVectorSetting& setting;
};
