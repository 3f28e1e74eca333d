#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

// Lets viewports do together what the user does in one of them.
class LinkageCommands : public ViewportCommands {
public:
    using ViewportCommands::ViewportCommands;

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnLink();
    void OnUpdateLink(platform::CommandState& state);
    void OnPair();
    void OnUpdatePair(platform::CommandState& state);
};
