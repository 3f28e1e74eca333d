#pragma once

#include "LumedraDataModel/Settings/DMObjectSetting.h"
#include "LumedraDataModel/Settings/Viewing/DMDicomOverlayConfigurationsSetting.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"
#include "StudyDataModel/Looks/DMWindowLevelManager.h"

// Keeps the user's hanging protocols. Their viewports name overlay configurations and window levels, so these lists are
// loaded first; they are saved together with the protocols. Made for one load or save.
class DMHangingProtocolManagerSetting : public DMObjectSetting<DMHangingProtocolManager> {
public:
    static constexpr const char* registryKey = "HangingProtocolManager";

    DMHangingProtocolManagerSetting(DMHangingProtocolManager& manager,
                                    DMDicomOverlayConfigurationsSetting::Configurations& overlayConfigurations,
                                    DMWindowLevelManager& windowLevels)
        : DMObjectSetting({}, &manager), overlayConfigurations(overlayConfigurations), windowLevels(windowLevels) {}

    bool Load() override; // in place of those in the manager; false when there is none then
    [[nodiscard]] bool Save() override;

    std::unique_ptr<DMComplexSetting> CreateElementSetting(const std::string& name, DMNamedObject* element) override;
    DMNamedObject* GetElement(const std::string& vectorName, int index) override;
    int GetElementCount(const std::string& vectorName) override;
    void SetElementCount(const std::string& vectorName, int count) override;

private:
    void ExchangeMembers() override;

    DMDicomOverlayConfigurationsSetting::Configurations& overlayConfigurations;
    DMWindowLevelManager& windowLevels;
};
