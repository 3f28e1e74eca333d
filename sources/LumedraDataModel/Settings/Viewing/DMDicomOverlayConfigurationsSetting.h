#pragma once

#include "LumedraInfrastructure/Settings/DMSetting.h"
#include "LumedraInfrastructure/Values/DMVectorManager.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"

// Keeps the user's DICOM overlay configurations, without their groups and read-only flags. Stored hanging protocols
// go on naming the same ones, whatever happens to the list.
class DMDicomOverlayConfigurationsSetting : public DMSetting {
public:
    using Configurations = DMVectorManager<DMDicomOverlayConfiguration>;

    explicit DMDicomOverlayConfigurationsSetting(Configurations& configurations)
        : DMSetting("DicomOverlayConfigurations"), configurations(configurations) {}

    bool Load() override; // false when there is none then
    [[nodiscard]] bool Save() override;

private:
    Configurations& configurations;
};
