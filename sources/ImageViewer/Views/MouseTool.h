#pragma once

#include "Platform/Drawing/Geometry.h"

#include <Qt>

class QPainter;

// What a mouse button does in a viewport from its press to its release. Points are pixels of the viewport.
class MouseTool {
public:
    virtual ~MouseTool() = default;

    virtual void Press(POINT point, Qt::KeyboardModifiers modifiers) = 0;
    virtual void Drag(POINT point) = 0;
    virtual void Release(POINT point) = 0;
    virtual void OnLeavingFrame() {}                   // the viewport is about to show another one, or none
    virtual bool TakesClicks() const { return false; } // else a click without a movement selects the frame
    virtual void Paint(QPainter&) const {}             // over the picture, each time the viewport is painted
};
