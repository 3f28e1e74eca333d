#pragma once

#include "LumedraInfrastructure/SettingTypes/DMRectSetting.h"
#include "LumedraInfrastructure/Settings/DMRegistry.h"

// Stores a rectangle as the texts of left, top, right and bottom.
class DMRegistryRect : public DMRegistry {
public:
    // The setting must outlive the persister.
    DMRegistryRect(std::string subKey, DMRectSetting& setting, bool perUser)
        : DMRegistry(std::move(subKey), setting.GetName(), perUser), setting(setting) {}

    bool Write() override;
    bool Read() override; // a list of any other length counts as read, but changes nothing

private:
    DMRectSetting& setting;
};
