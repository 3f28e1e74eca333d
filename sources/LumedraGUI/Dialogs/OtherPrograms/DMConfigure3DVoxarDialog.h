#pragma once

#include "LumedraDataModel/Settings/OtherPrograms/DMVoxarSetting.h"
#include "Platform/Dialogs/Dialog.h"

// Edits where the program Voxar is, and where it gets its images.
class DMConfigure3DVoxarDialog : public platform::Dialog {
public:
    DMConfigure3DVoxarDialog(const DMVoxarConfiguration& edited, QWidget* parent);

    const DMVoxarConfiguration& GetConfiguration() const { return configuration; } // after OK as the user wants it

private:
    void OnOK() override;

    DMVoxarConfiguration configuration;
};
