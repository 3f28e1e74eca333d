#pragma once

#include "ImageViewer/Views/MouseTool.h"

class DMFrameViewBase;

// Down goes to the next images, up to the previous ones.
class ScrollTool : public MouseTool {
public:
    explicit ScrollTool(DMFrameViewBase& view) : view(view) {}

    void Press(POINT point, Qt::KeyboardModifiers modifiers) override;
    void Drag(POINT point) override;
    void Release(POINT point) override;

private:
    DMFrameViewBase& view;
    LONG startY = 0;
    int steps = 0; // taken since
};
