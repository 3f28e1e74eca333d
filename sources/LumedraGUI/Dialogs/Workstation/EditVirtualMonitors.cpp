#include "LumedraGUI/Dialogs/Workstation/EditVirtualMonitors.h"

#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/ImageHanging.h"
#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraDataModel/Settings/DocumentSettings.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Dialogs/Common/EditList.h"
#include "LumedraGUI/Dialogs/Common/NameEditDialog.h"
#include "LumedraGUI/Dialogs/Workstation/DMMonitorMapEditDialog.h"
#include "Platform/Commands/ApplicationCommandIds.h"
#include "Platform/Commands/CommandTarget.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"

namespace {

std::vector<std::string> GetNames(const DMMonitorManager& monitors) {
    std::vector<std::string> names;
    std::ranges::transform(monitors.GetVirtualMonitors(), std::back_inserter(names), &DMVirtualMonitor::name);
    return names;
}

// Hanging protocols have got or lost a monitor.
void MatchHangingProtocolsAgain(DMLumedraDoc& document) {
    document.GetHanging().FindMatchingHangingProtocols(true);
    document.UpdateAllViews(nullptr, hint::HangingProtocolsChanged);
}

// What is shown is laid out anew.
void ShowImagesAgain() {
    if (platform::RunApplicationCommand(command::AreImageViewersVisible))
        platform::RunApplicationCommand(command::ViewImages);
}

} // namespace

void EditVirtualMonitors(DMLumedraDoc& document, QWidget* parent) {
    auto& settings = document.GetSettings();
    const DMMonitorManager& monitors = document.GetMonitorManager();
    const auto edit = [&](const DMVirtualMonitor& monitor, const DMVirtualMonitor* existing) {
        auto otherNames = GetNames(monitors);
        if (existing)
            std::erase(otherNames, existing->name);
        NameEditDialog dialog("Configure virtual monitor", "&Name:", monitor.name, std::move(otherNames), parent);
        if (dialog.DoModal() != platform::IDOK || (existing && dialog.GetName() == existing->name))
            return;
        DMVirtualMonitor edited = monitor;
        edited.name = dialog.GetName();
        settings.AddOrUpdateVirtualMonitor(existing, edited);
        MatchHangingProtocolsAgain(document);
    };
    const auto remove = [&](const std::string& name) {
        settings.DeleteVirtualMonitor(name);
        MatchHangingProtocolsAgain(document);
    };
    EditList({.caption = platform::LoadString(text::VirtualMonitors),
              .getNames = [&] { return GetNames(monitors); },
              .getDescriptions = [&] { return monitors.DescribeVirtualMonitors(); },
              .mayRemove = [&](const std::string& name) { return settings.MayDeleteVirtualMonitor(name); },
              .remove = remove,
              .create = [&] { edit({.name = "UnnamedVirtualMonitor"}, nullptr); },
              .edit =
                  [&](const std::string& name) {
                      const DMVirtualMonitor existing = *monitors.FindVirtualMonitor(name);
                      edit(existing, &existing);
                  },
              .isReadOnly = !GetPermission().IsAdministrator()},
             parent);
}

void MapVirtualMonitors(DMLumedraDoc& document, QWidget* parent) {
    DMMonitorMapEditDialog dialog(document.GetMonitorManager(), parent);
    if (!GetPermission().IsAdministrator())
        dialog.MarkReadOnly();
    const auto& former = document.GetMonitorManager().GetVirtualMonitors();
    if (dialog.DoModal() != platform::IDOK || dialog.GetMonitorManager().GetVirtualMonitors() == former)
        return;
    document.GetMonitorManager() = dialog.GetMonitorManager();
    ShowImagesAgain();
    document.GetSettings().SaveVirtualMonitors();
}
