#pragma once

#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "Platform/Dialogs/Dialog.h"

class QListWidget;

// Edits which monitor of this workstation shows each virtual monitor.
class DMMonitorMapEditDialog : public platform::Dialog {
public:
    DMMonitorMapEditDialog(const DMMonitorManager& edited, QWidget* parent);

    const DMMonitorManager& GetMonitorManager() const { return manager; } // after OK as the user wants it

private:
    void ShowMapping();
    void Map();

    DMMonitorManager manager;
    QListWidget* virtualMonitors;
    QListWidget* systemMonitors;
};
