#pragma once

#include "LumedraDataModel/Settings/Viewing/DMImageReductionConfiguration.h"
#include "Platform/Dialogs/Dialog.h"

// Edits when large images are drawn with fewer pixels.
class DMImageReductionDialog : public platform::Dialog {
public:
    DMImageReductionDialog(const DMImageReductionConfiguration& edited, QWidget* parent);

    const DMImageReductionConfiguration& GetConfiguration() const { return configuration; }

private:
    bool OnInitDialog() override;
    void EnableControls();

    DMImageReductionConfiguration configuration;
};
