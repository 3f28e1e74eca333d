#pragma once

#include "ImageViewer/Views/MouseTool.h"

class AnnotationCommands;

// Gives a drawing tool its points, one for each click. Where two are enough, a drag is both.
class DrawTool : public MouseTool {
public:
    DrawTool(AnnotationCommands& commands, bool takesDrags, bool staysArmed)
        : commands(commands), takesDrags(takesDrags), staysArmed(staysArmed) {}

    void Press(POINT point, Qt::KeyboardModifiers) override { start = point; }
    void Drag(POINT) override {}
    void Release(POINT point) override;
    bool TakesClicks() const override { return true; }

private:
    AnnotationCommands& commands;
    const bool takesDrags;
    const bool staysArmed; // for another annotation of the kind
    POINT start;
};
