#pragma once

#include "LumedraDataModel/Settings/OtherPrograms/DMGenericScpSetting.h"
#include "Platform/Dialogs/Dialog.h"

// Edits which program shows volumes that it gets by DICOM, and how it is reached.
class DMConfigure3DGenericSCPDialog : public platform::Dialog {
public:
    DMConfigure3DGenericSCPDialog(const DMGenericScpConfiguration& edited, QWidget* parent);

    const DMGenericScpConfiguration& GetConfiguration() const { return configuration; } // after OK as the user wants it

private:
    void OnOK() override;

    DMGenericScpConfiguration configuration;
};
