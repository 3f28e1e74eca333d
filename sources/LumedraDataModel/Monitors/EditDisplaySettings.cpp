#include "LumedraDataModel/Monitors/EditDisplaySettings.h"

#include "LumedraDataModel/Monitors/DMDisplaySettingsDialog.h"
#include "LumedraDataModel/ViewHints.h"
#include "LumedraInfrastructure/Log.h"
#include "Platform/Document.h"
#include "Platform/RegistryStore.h"
#include "Platform/StringTable.h"

void EditDisplaySettings(platform::Document& document, QWidget* parent) {
    DMMonitorSetting stored;
    stored.Load(); // what cannot be read has its default
    DMDisplaySettingsDialog dialog(stored, parent);
    if (dialog.DoModal() != platform::IDOK)
        return;
    DMMonitorSetting edited = dialog.GetSettings();
    if (edited.Save()) {
        LogTrace(LogLevel::Debug, edited.Describe());
        document.UpdateAllViews(nullptr, hint::DisplaySettingsChanged);
    } else if (edited.GetLastResult() == platform::ERROR_ACCESS_DENIED) {
        platform::ShowMessageBox(platform::LoadString(16013));
    } else {
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED, "Failed writing display settings to registry");
    }
}
