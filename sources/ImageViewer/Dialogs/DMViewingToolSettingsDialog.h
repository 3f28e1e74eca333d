#pragma once

#include "ImageViewer/Tools/ViewingToolSettings.h"
#include "Platform/Dialogs/Dialog.h"

// Edits sizes and magnification of the viewing tools.
class DMViewingToolSettingsDialog : public platform::Dialog {
public:
    DMViewingToolSettingsDialog(const ViewingToolSettings& settings, QWidget* parent);

    const ViewingToolSettings& GetSettings() const { return settings; }

private:
    ViewingToolSettings settings;
};
