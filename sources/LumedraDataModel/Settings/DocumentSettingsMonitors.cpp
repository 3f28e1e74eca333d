#include "LumedraDataModel/Monitors/FitHangingProtocols.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "LumedraDataModel/Settings/HangingProtocols/DMMonitorManagerSetting.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Dialogs/MessageBox.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "Platform/Windows/WaitCursor.h"

// Virtual monitors. Hanging protocols always have a monitor for each of them.

void DocumentSettings::FollowMonitors() {
    monitorManager.FindMonitors();
    FitMonitors();
}

void DocumentSettings::FitMonitors() {
    if (hasDefaultVirtualMonitors)
        monitorManager.CreateDefaultVirtualMonitors(CountMonitors(hangingProtocolManager));
    FitHangingProtocolsToVirtualMonitors(hangingProtocolManager, monitorManager);
}

void DocumentSettings::SaveVirtualMonitors() {
    hasDefaultVirtualMonitors = false;
    monitorManager.PlaceVirtualMonitors();
    if (GetPermission().IsAdministrator())
        RequireSaved(DMMonitorManagerSetting(monitorManager).Save(), "Could not save the virtual monitors.\n", false);
}

void DocumentSettings::AddOrUpdateVirtualMonitor(const DMVirtualMonitor* existing, const DMVirtualMonitor& edited) {
    if (edited.name.empty())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Virtual monitor name is empty.\n");
    if (monitorManager.FindVirtualMonitor(edited.name)) {
        platform::ShowMessageBox(platform::FormatString(text::VirtualMonitorExists, {edited.name}),
                                 platform::MessageBoxIcon::Information);
        return;
    }
    const platform::WaitCursor waiting;
    if (existing) {
        monitorManager.ReplaceVirtualMonitor(existing->name, edited);
    } else {
        monitorManager.AddVirtualMonitor(edited);
        FitHangingProtocolsToVirtualMonitors(hangingProtocolManager, monitorManager);
        SaveHangingProtocols();
    }
    SaveVirtualMonitors();
}

bool DocumentSettings::MayDeleteVirtualMonitor(const std::string& name) const {
    const int found = monitorManager.IndexOfVirtualMonitor(name);
    if (found < 0)
        return false;
    const auto index = static_cast<std::size_t>(found);
    const auto& protocols = hangingProtocolManager.GetHangingProtocols();
    const auto user = std::find_if(protocols.rbegin(), protocols.rend(), [&](const auto& protocol) {
        const bool hasOthers = protocol->IsGrid() && protocol->GetNumberOfEnabledMonitors() > 1;
        return protocol->GetMonitor(index).mbEnabled && !hasOthers;
    });
    if (user != protocols.rend())
        platform::ShowMessageBox(platform::FormatString(text::VirtualMonitorInUse, {name, (*user)->GetName()}),
                                 platform::MessageBoxIcon::Information);
    return user == protocols.rend();
}

void DocumentSettings::DeleteVirtualMonitor(const std::string& name) {
    if (!MayDeleteVirtualMonitor(name))
        return;
    const auto index = static_cast<std::size_t>(monitorManager.IndexOfVirtualMonitor(name));
    for (const auto& protocol : hangingProtocolManager.GetHangingProtocols())
        protocol->RemoveMonitor(index);
    monitorManager.RemoveVirtualMonitor(name);
    SaveVirtualMonitors();
    SaveHangingProtocols();
}
