#include "LumedraGUI/Dialogs/Workstation/EditDisplaySettings.h"

#include "LumedraDataModel/ViewHints.h"
#include "LumedraGUI/Dialogs/Workstation/DMDisplaySettingsDialog.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Windows/Document.h"

void EditDisplaySettings(platform::Document& document, QWidget* parent) {
    DMMonitorSetting stored;
    stored.Load(); // what cannot be read has its default
    DMDisplaySettingsDialog dialog(stored, parent);
    if (dialog.DoModal() != platform::IDOK)
        return;
    DMMonitorSetting edited = dialog.GetSettings();
    if (!edited.Save())
        return TellRefusedWrite(edited.GetLastResult(), "Failed writing display settings to registry");
    LogTrace(LogLevel::Debug, edited.Describe());
    document.UpdateAllViews(nullptr, hint::DisplaySettingsChanged);
}
