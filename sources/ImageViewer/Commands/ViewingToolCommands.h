#pragma once

#include "ImageViewer/Commands/ViewportCommands.h"

class QString;
struct ViewingToolSettings;

// Chooses what dragging with the left button does to the picture, and what is shown at the mouse, in all viewports.
class ViewingToolCommands : public ViewportCommands {
public:
    using ViewportCommands::ViewportCommands;

    std::unique_ptr<MouseTool> TakeMouse(Qt::MouseButton button, POINT point, Qt::KeyboardModifiers modifiers) override;
    void OnPointer(std::optional<POINT> point) override;
    std::optional<QCursor> GetCursor() const override;
    void Paint(QPainter& painter) const override;

private:
    const platform::CommandMap& GetCommandMap() const override;

    void OnChoose(unsigned id);
    void OnToggleAid(unsigned id);
    void OnTogglePixelValue();
    void OnSettings();
    void OnUpdateTool(platform::CommandState& state);

    void ChangeSettings(const ViewingToolSettings& settings) const;
    void ShowPixelValue() const;
    QString DescribePixel() const; // under the mouse; empty beside the image

    void PaintShutter(QPainter& painter, POINT point) const;
};
