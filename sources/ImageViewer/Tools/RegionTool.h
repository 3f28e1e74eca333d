#pragma once

#include "ImageViewer/Views/MouseTool.h"

class DMFrameView;

// Tells minimum, maximum and mean of the pixels in a rectangle or ellipse.
class RegionTool : public MouseTool {
public:
    RegionTool(DMFrameView& view, bool isElliptical) : view(view), isElliptical(isElliptical) {}

    void Press(POINT point, Qt::KeyboardModifiers modifiers) override;
    void Drag(POINT point) override;
    void Release(POINT point) override;
    void Paint(QPainter& painter) const override;

private:
    POINT FindPixel(POINT point) const; // the nearest one of the image
    RECT GetRegion() const;             // its last pixels included

    DMFrameView& view;
    const bool isElliptical;
    POINT start; // pixels of the image, as is the end
    POINT end;
};
