#include "LumedraDataModel/Settings/DMMonitorManagerSetting.h"

#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "Platform/MessageBox.h"
#include "Platform/StringTable.h"

bool DMMonitorManagerSetting::Load() {
    DMRecordSetting::Load();
    LeaveMissingMonitors();
    return !manager.GetVirtualMonitors().empty();
}

void DMMonitorManagerSetting::ExchangeMembers(DMRegistryRecord& record) {
    const auto stored = manager.GetVirtualMonitors();
    record.ExchangeList("Number Of Virtual Monitors", static_cast<int>(stored.size()),
                        [&](DMRegistryRecord& element, int index) {
                            DMVirtualMonitor monitor;
                            if (!element.IsLoading())
                                monitor = stored[static_cast<std::size_t>(index)];
                            const bool hasName = element.Exchange("Name", monitor.name) && !monitor.name.empty();
                            const bool hasNumber = element.Exchange("PhysicalMonitorNr", monitor.physicalMonitorNumber);
                            if (element.IsLoading() && hasName && hasNumber)
                                manager.AddVirtualMonitor(monitor);
                        });
}

void DMMonitorManagerSetting::LeaveMissingMonitors() {
    for (auto monitor : std::vector(manager.GetVirtualMonitors())) {
        const int number = monitor.physicalMonitorNumber;
        if (number >= 0 && static_cast<std::size_t>(number) < manager.GetMonitorCount())
            continue;
        platform::ShowMessageBox(platform::FormatString(4151, {monitor.name, std::to_string(number)}),
                                 platform::MessageBoxIcon::Information);
        monitor.physicalMonitorNumber = 0;
        manager.ReplaceVirtualMonitor(monitor.name, monitor);
    }
}
