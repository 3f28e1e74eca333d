#pragma once

#include "ImageViewer/Views/MouseTool.h"
#include "StudyDataModel/Looks/DMWindowLevel.h"

#include <memory>
#include <optional>

class DMFrameView;
class WindowChange;

// Right widens the window, down raises its centre. Colour images have no window.
class WindowLevelTool : public MouseTool {
public:
    explicit WindowLevelTool(DMFrameView& view);
    ~WindowLevelTool() override;

    void Press(POINT point, Qt::KeyboardModifiers modifiers) override;
    void Drag(POINT point) override;
    void Release(POINT point) override;

private:
    DMFrameView& view;
    POINT start;
    std::optional<DMWindowLevel> atStart;
    std::unique_ptr<WindowChange> change; // since then
};
