#pragma once

#include "ImageViewer/Views/MouseTool.h"

class DMFrameViewBase;

// Up enlarges the image about the point where the mouse was pressed, down makes it smaller.
class ZoomTool : public MouseTool {
public:
    explicit ZoomTool(DMFrameViewBase& view) : view(view) {}

    void Press(POINT point, Qt::KeyboardModifiers modifiers) override;
    void Drag(POINT point) override;
    void Release(POINT point) override;

private:
    DMFrameViewBase& view;
    POINT start;
    LONG lastY = 0;
};
