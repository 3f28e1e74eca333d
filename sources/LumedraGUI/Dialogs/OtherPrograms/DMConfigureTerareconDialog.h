#pragma once

#include "LumedraDataModel/Settings/OtherPrograms/DMTerareconSetting.h"
#include "Platform/Dialogs/Dialog.h"

class QListWidget;

// Edits how the Terarecon client is started.
class DMConfigureTerareconDialog : public platform::Dialog {
public:
    DMConfigureTerareconDialog(const DMTerareconConfiguration& edited, QWidget* parent);

    const DMTerareconConfiguration& GetConfiguration() const { return configuration; } // after OK as the user wants it

private:
    QWidget* NewTags();
    void ShowTags(const std::vector<DWORD>& shown);
    void AddTag();
    void OnOK() override;

    DMTerareconConfiguration configuration;
    QListWidget* tags = nullptr;
};
