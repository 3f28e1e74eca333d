#include "LumedraDataModel/Monitors/FitHangingProtocols.h"

#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Hanging/DMHangingProtocolManager.h"

#include <set>

void RemoveUnnamedHangingProtocols(DMHangingProtocolManager& protocols) {
    const auto count = std::erase_if(protocols.GetHangingProtocols(),
                                     [](const auto& protocol) { return protocol->GetName().empty(); });
    if (count > 0)
        platform::ShowMessageBox(platform::FormatString(text::UnnamedHangingProtocolsFound, {std::to_string(count)}));
}

std::vector<std::size_t> GetShownMonitors(const DMHangingProtocol& protocol, const DMMonitorManager& monitors) {
    const auto& virtualMonitors = monitors.GetVirtualMonitors();
    std::vector<std::size_t> shown;
    std::set<int> taken;
    for (std::size_t index = 0; index < std::min(protocol.GetNumberOfMonitors(), virtualMonitors.size()); ++index) {
        const int number = virtualMonitors[index].physicalMonitorNumber;
        const bool isThere = number >= 0 && static_cast<std::size_t>(number) < monitors.GetMonitorCount();
        if (protocol.GetMonitor(index).mbEnabled && isThere && taken.insert(number).second)
            shown.push_back(index);
    }
    return shown;
}

std::size_t CountMonitors(const DMHangingProtocolManager& protocols) {
    std::size_t count = 0;
    for (const auto& protocol : protocols.GetHangingProtocols())
        count = std::max(count, protocol->GetNumberOfMonitors());
    return count;
}

void FitHangingProtocolsToVirtualMonitors(DMHangingProtocolManager& protocols, DMMonitorManager& monitors) {
    const auto& virtualMonitors = monitors.GetVirtualMonitors();
    const std::size_t count = std::max(virtualMonitors.size(), CountMonitors(protocols));
    for (int number = static_cast<int>(virtualMonitors.size()); virtualMonitors.size() < count; ++number)
        monitors.AddVirtualMonitor({GetDefaultVirtualMonitorName(number)}); // or not, when the name is taken
    for (const auto& protocol : protocols.GetHangingProtocols()) {
        const bool fillsAll =
            protocol->IsGrid() && protocol->GetNumberOfEnabledMonitors() == protocol->GetNumberOfMonitors();
        const auto added = fillsAll ? protocol->GetMonitor(0) : DMHangingProtocolMonitor(false, 1, 1, true);
        while (protocol->GetNumberOfMonitors() < count)
            protocol->AddMonitor(added);
    }
}
