#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

// Shows and hides what lies over the picture.
class OverlayCommands : public ViewportCommands {
public:
    using ViewportCommands::ViewportCommands;

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnToggle(unsigned id);
    void OnUpdateToggle(platform::CommandState& state);
};
