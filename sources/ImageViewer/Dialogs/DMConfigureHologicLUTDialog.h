#pragma once

#include "PixelPipeline/Values/DMHologicLUTSetting.h"
#include "Platform/Dialogs/Dialog.h"

#include <functional>

// Chooses how raw mammograms of one maker are made readable, while the user looks at them.
class DMConfigureHologicLUTDialog : public platform::Dialog {
public:
    // What is applied is passed on, before and when the dialog ends.
    using Apply = std::function<void(const DMHologicLUTSetting&)>;
    DMConfigureHologicLUTDialog(const DMHologicLUTSetting& setting, Apply apply, QWidget* parent);

private:
    void ConnectSlider(int id, int text, double& value, DWORD lowest, DWORD highest);
    void OnOK() override;

    DMHologicLUTSetting setting;
    const Apply apply;
};
