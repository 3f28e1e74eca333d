#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

// A bar at the right edge of the viewport with a mark that tells where in its series the shown frame is. Dragging in it
// leads there.
class NavigatorBar : public ViewportCommands {
public:
    using ViewportCommands::ViewportCommands;

    std::unique_ptr<MouseTool> TakeMouse(Qt::MouseButton button, POINT point, Qt::KeyboardModifiers modifiers) override;
    bool Hover(POINT point) override;
    std::optional<QCursor> GetCursor() const override;
    void Paint(QPainter& painter) const override;

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnShow();
    void OnUpdateShow(platform::CommandState& state);

    bool IsShown() const;
    int GetWidth() const; // in pixels of the screen
    bool Contains(POINT point) const;

    bool isPointedAt = false;
};
