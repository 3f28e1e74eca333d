#include "LumedraGUI/Dialogs/OtherPrograms/EditIntegration.h"

#include "LumedraDataModel/Settings/DMPermission.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMBarcodeReaderSetting.h"
#include "LumedraDataModel/Settings/OtherPrograms/DMSelected3DViewerSetting.h"
#include "LumedraGUI/Dialogs/OtherPrograms/DMConfigure3DGenericSCPDialog.h"
#include "LumedraGUI/Dialogs/OtherPrograms/DMConfigure3DVoxarDialog.h"
#include "LumedraGUI/Dialogs/OtherPrograms/DMConfigureBarcodeReaderDialog.h"
#include "LumedraGUI/Dialogs/OtherPrograms/DMConfigureSpeechDialog.h"
#include "LumedraGUI/Dialogs/OtherPrograms/DMConfigureTerareconDialog.h"
#include "LumedraGUI/Dialogs/OtherPrograms/DMSelect3DViewerDialog.h"
#include "LumedraGUI/Dialogs/Workstation/DMSetLogLevelDialog.h"
#include "LumedraInfrastructure/SettingTypes/DMRegistryDWORD.h"
#include "LumedraInfrastructure/Settings/DMEasyPersist.h"
#include "Platform/Commands/HandlerGuard.h"

namespace {

// What holds for the whole machine is changed by administrators; others see it. When it cannot be stored, the user is
// told, and the dialog comes back with what was typed.
template <class Setting, class Dialog, class Result>
void EditMachineSetting(Result (Dialog::*getEdited)() const, const std::string& failure, QWidget* parent) {
    std::remove_cvref_t<Result> configuration;
    Setting(configuration).Load();
    Dialog dialog(configuration, parent);
    if (!GetPermission().IsAdministrator())
        dialog.MarkReadOnly();
    bool isStored = false;
    while (!isStored && dialog.DoModal() == platform::IDOK) {
        configuration = (dialog.*getEdited)();
        Setting setting(configuration);
        isStored = setting.Save();
        if (!isStored)
            platform::RunGuarded([&] { TellRefusedWrite(setting.GetLastResult(), failure); });
    }
}

} // namespace

void ConfigureBarcodeReader(QWidget* parent) {
    EditMachineSetting<DMBarcodeReaderSetting>(&DMConfigureBarcodeReaderDialog::GetConfiguration,
                                               "Failed writing bar code reader settings to registry.\n", parent);
}

void ConfigureDictation(QWidget* parent) {
    EditMachineSetting<DMSpeechSetting>(&DMConfigureSpeechDialog::GetConfiguration,
                                        "Failed writing speech settings to registry.\n", parent);
}

void Select3DViewer(QWidget* parent) {
    EditMachineSetting<DMSelected3DViewerSetting>(&DMSelect3DViewerDialog::GetChoice,
                                                  "Failed writing 3D viewer settings to registry.\n", parent);
}

void ConfigureVoxar(QWidget* parent) {
    EditMachineSetting<DMVoxarSetting>(&DMConfigure3DVoxarDialog::GetConfiguration,
                                       "Failed writing Voxar 3D settings to registry.\n", parent);
}

void ConfigureTerarecon(QWidget* parent) {
    EditMachineSetting<DMTerareconSetting>(&DMConfigureTerareconDialog::GetConfiguration,
                                           "Failed writing Terarecon settings to registry.\n", parent);
}

void ConfigureGenericScp(QWidget* parent) {
    EditMachineSetting<DMGenericScpSetting>(&DMConfigure3DGenericSCPDialog::GetConfiguration,
                                            "Failed writing settings to registry.\n", parent);
}

// It holds at once, and is the user's own.
void ConfigureLogLevel(QWidget* parent) {
    DMSetLogLevelDialog dialog(parent);
    if (dialog.DoModal() != platform::IDOK)
        return;
    SetLogThreshold(dialog.GetLevel());
    auto level = static_cast<DWORD>(dialog.GetLevel());
    DMRegistryDWORD stored("LogLevel", "LogLevel", level, true);
    if (!stored.Write())
        TellRefusedWrite(stored.GetLastResult(), "Failed writing the log level to registry.\n");
}
