#pragma once

#include "LumedraDataModel/Monitors/DMMonitorSettingInfo.h"
#include "LumedraInfrastructure/Settings/DMSetting.h"

#include <string>
#include <string_view>
#include <vector>

// The display settings of all monitors, for the whole machine. Monitors are known by their names; one that is switched
// off for a while keeps its record.
class DMMonitorSetting : public DMSetting {
public:
    DMMonitorSetting() : DMSetting("Display Settings") {}

    bool Load() override; // false when nothing is stored, or not all of it could be read
    [[nodiscard]] bool Save() override;
    int GetLastResult() const { return lastResult; } // why Save failed: platform::ERROR_ACCESS_DENIED and others

    const std::vector<DMMonitorSettingInfo>& GetRecords() const { return records; }
    DMMonitorSettingInfo GetByName(std::string_view name) const; // the defaults when there is none
    void AddOrReplace(const DMMonitorSettingInfo& record);

    std::string Describe() const; // for the log

private:
    std::vector<DMMonitorSettingInfo> records;
    int lastResult = 0;
};
