#include "LumedraGUI/Dialogs/Workstation/DMMonitorMapEditDialog.h"

#include "Platform/Commands/HandlerGuard.h"

#include <QListWidget>
#include <QSignalBlocker>

DMMonitorMapEditDialog::DMMonitorMapEditDialog(const DMMonitorManager& edited, QWidget* parent)
    : Dialog("Mapping system monitors to virtual monitors", parent),
      manager(edited),
      virtualMonitors(New<QListWidget>(5722)),
      systemMonitors(New<QListWidget>(5721)) {
    SetContent(Column({Row({Group("Virtual monitors", virtualMonitors), Group("System monitors", systemMonitors)}),
                       Explanation("Choose a virtual monitor, and then the system monitor that is to show it.")}));
    for (const DMVirtualMonitor& monitor : manager.GetVirtualMonitors())
        virtualMonitors->addItem(QString::fromStdString(monitor.name));
    for (const platform::Monitor& monitor : manager.GetMonitors())
        systemMonitors->addItem(QString::fromStdString(monitor.name));
    for (QListWidget* const list : {virtualMonitors, systemMonitors})
        list->setWordWrap(true);
    virtualMonitors->setCurrentRow(0);
    ShowMapping();
    connect(virtualMonitors, &QListWidget::currentRowChanged, this, platform::Guarded([this] { ShowMapping(); }));
    // A list that gets the focus makes its first row the current one: that is no choice.
    connect(systemMonitors, &QListWidget::itemSelectionChanged, this, platform::Guarded([this] { Map(); }));
}

// None is selected while the monitor is not there.
void DMMonitorMapEditDialog::ShowMapping() {
    const QSignalBlocker byProgram(systemMonitors);
    const int selected = virtualMonitors->currentRow();
    int monitor = -1;
    if (selected >= 0) {
        const DMVirtualMonitor& shown = manager.GetVirtualMonitor(static_cast<std::size_t>(selected));
        monitor = shown.absentMonitorNumber.value_or(shown.physicalMonitorNumber);
    }
    systemMonitors->setCurrentRow(monitor < systemMonitors->count() ? monitor : -1);
}

void DMMonitorMapEditDialog::Map() {
    const int selected = virtualMonitors->currentRow();
    if (IsReadOnly())
        return ShowMapping();
    const auto chosen = systemMonitors->selectedItems();
    if (selected < 0 || chosen.isEmpty())
        return;
    const std::string name = manager.GetVirtualMonitor(static_cast<std::size_t>(selected)).name;
    manager.ReplaceVirtualMonitor(name, {name, systemMonitors->row(chosen.front())});
}
