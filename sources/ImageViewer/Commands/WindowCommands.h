#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

class DMWindowLevel;

// Window, inversion and display curve of the picture.
class WindowCommands : public ViewportCommands {
public:
    using ViewportCommands::ViewportCommands;

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnInvert();
    void OnUpdateInvert(platform::CommandState& state);
    void OnDefaultWindow();
    void OnPreset(unsigned id);
    void OnUpdateWindow(platform::CommandState& state);
    void OnHologicLut();
    void OnUpdateHologicLut(platform::CommandState& state);
};
