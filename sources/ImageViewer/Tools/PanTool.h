#pragma once

#include "ImageViewer/Views/MouseTool.h"

class DMFrameViewBase;

// Moves the image with the mouse.
class PanTool : public MouseTool {
public:
    explicit PanTool(DMFrameViewBase& view) : view(view) {}

    void Press(POINT point, Qt::KeyboardModifiers modifiers) override;
    void Drag(POINT point) override;
    void Release(POINT point) override;

private:
    DMFrameViewBase& view;
    POINT last;
};
