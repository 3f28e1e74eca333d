#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

// Steps through the images of a viewport.
class NavigationCommands : public ViewportCommands {
public:
    using ViewportCommands::ViewportCommands;

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnStep(unsigned id);
    void OnJump(unsigned id);
    void OnUpdateNavigate(platform::CommandState& state);
    void OnChangeSeries(unsigned id);
    void OnUpdateChangeSeries(platform::CommandState& state);
};
