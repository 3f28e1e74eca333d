#include "LumedraDataModel/Monitors/FitHangingProtocols.h"

#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "Platform/MessageBox.h"
#include "Platform/StringTable.h"
#include "StudyDataModel/DMHangingProtocolManager.h"

void RemoveUnnamedHangingProtocols(DMHangingProtocolManager& protocols) {
    const auto count = std::erase_if(protocols.GetHangingProtocols(),
                                     [](const auto& protocol) { return protocol->GetName().empty(); });
    if (count > 0)
        platform::ShowMessageBox(platform::FormatString(4026, {std::to_string(count)}));
}

void FitHangingProtocolsToVirtualMonitors(DMHangingProtocolManager& protocols, DMMonitorManager& monitors) {
    const auto& virtualMonitors = monitors.GetVirtualMonitors();
    std::size_t count = virtualMonitors.size();
    for (const auto& protocol : protocols.GetHangingProtocols())
        count = std::max(count, protocol->GetNumberOfMonitors());

    for (int number = static_cast<int>(virtualMonitors.size()); virtualMonitors.size() < count; ++number)
        monitors.AddVirtualMonitor({GetDefaultVirtualMonitorName(number)}); // or not, when the name is taken
    for (const auto& protocol : protocols.GetHangingProtocols())
        while (protocol->GetNumberOfMonitors() < count)
            protocol->AddMonitor(DMHangingProtocolMonitor(false, 1, 1, true));
}
