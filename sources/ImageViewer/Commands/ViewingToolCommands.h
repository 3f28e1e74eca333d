#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

// Chooses what dragging with the left button does to the picture, in all viewports.
class ViewingToolCommands : public ViewportCommands {
public:
    using ViewportCommands::ViewportCommands;

    std::unique_ptr<MouseTool> TakeMouse(Qt::MouseButton button, POINT point, Qt::KeyboardModifiers modifiers) override;
    std::optional<QCursor> GetCursor() const override;

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnChoose(unsigned id);
    void OnUpdateChoose(platform::CommandState& state);
};
