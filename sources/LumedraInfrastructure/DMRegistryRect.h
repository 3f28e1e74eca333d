#pragma once

#include "LumedraInfrastructure/DMRectSetting.h"
#include "LumedraInfrastructure/DMRegistry.h"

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
