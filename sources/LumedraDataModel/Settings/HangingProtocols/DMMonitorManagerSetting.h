#pragma once

#include "LumedraDataModel/Settings/DMRecordSetting.h"

class DMMonitorManager;

// Keeps the virtual monitors for the whole machine.
class DMMonitorManagerSetting : public DMRecordSetting {
public:
    explicit DMMonitorManagerSetting(DMMonitorManager& manager)
        : DMRecordSetting("Monitor Manager\\Virtual Monitors", false), manager(manager) {}

    // Adds those that can be read. The user is told of monitors that this workstation does not have at the moment.
    // False when there are none.
    bool Load() override;

private:
    void ExchangeMembers(DMRegistryRecord& record) override;
    void TellAbsentMonitors() const;

    DMMonitorManager& manager;
};
