#pragma once

#include "LumedraDataModel/Monitors/DMMonitorManager.h"
#include "LumedraDataModel/Monitors/DMMonitorSetting.h"
#include "Platform/Dialogs/Dialog.h"

class QAbstractButton;
class QListWidget;

// Edits how images are drawn, monitor by monitor.
class DMDisplaySettingsDialog : public platform::Dialog {
public:
    explicit DMDisplaySettingsDialog(DMMonitorSetting settings, QWidget* parent = nullptr);

    const DMMonitorSetting& GetSettings() const { return settings; }

private:
    bool OnInitDialog() override;
    void ShowSelectedMonitor();
    void StoreSelectedMonitor();
    void EnableChoices();

    const DMMonitorManager monitorManager;
    DMMonitorSetting settings;

    QListWidget* monitors;
    QAbstractButton* directDraw;
    QAbstractButton* gdi;
    QAbstractButton* grayScale;
    QAbstractButton* colour;
    QAbstractButton* fast;
};
