#include "LumedraDataModel/Settings/HangingProtocols/DMMonitorManagerSetting.h"

#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

bool DMMonitorManagerSetting::Load() {
    DMRecordSetting::Load();
    manager.PlaceVirtualMonitors();
    TellAbsentMonitors();
    return !manager.GetVirtualMonitors().empty();
}

void DMMonitorManagerSetting::ExchangeMembers(DMRegistryRecord& record) {
    const auto stored = manager.GetVirtualMonitors();
    record.ExchangeList("Number Of Virtual Monitors", static_cast<int>(stored.size()),
                        [&](DMRegistryRecord& element, int index) {
                            DMVirtualMonitor monitor;
                            if (!element.IsLoading())
                                monitor = stored[static_cast<std::size_t>(index)];
                            int number = monitor.absentMonitorNumber.value_or(monitor.physicalMonitorNumber);
                            const bool hasName = element.Exchange("Name", monitor.name) && !monitor.name.empty();
                            const bool hasNumber = element.Exchange("PhysicalMonitorNr", number);
                            element.Exchange("MonitorName", monitor.monitorName);
                            if (element.IsLoading() && hasName && hasNumber)
                                manager.AddVirtualMonitor({monitor.name, number, {}, monitor.monitorName});
                        });
}

void DMMonitorManagerSetting::TellAbsentMonitors() const {
    for (const auto& monitor : manager.GetVirtualMonitors())
        if (monitor.absentMonitorNumber)
            platform::ShowMessageBox(
                platform::FormatString(text::VirtualMonitorWithoutMonitor,
                                       {monitor.name, std::to_string(*monitor.absentMonitorNumber)}),
                platform::MessageBoxIcon::Information);
}
