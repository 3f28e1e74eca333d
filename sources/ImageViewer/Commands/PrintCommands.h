#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

// Prints images, or saves them as pictures.
class PrintCommands : public ViewportCommands {
public:
    using ViewportCommands::ViewportCommands;

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnPrint(unsigned id);
    void OnUpdatePrint(platform::CommandState& state);
};
