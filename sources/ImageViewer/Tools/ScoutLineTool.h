#pragma once

#include "ImageViewer/Commands/ScoutLines.h"

// Goes through the slices along their lines on a localizer.
class ScoutLineTool : public MouseTool {
public:
    explicit ScoutLineTool(ScoutLines& lines) : lines(lines) {}

    void Press(POINT point, Qt::KeyboardModifiers) override { lines.GoToLineAt(point); }
    void Drag(POINT point) override { lines.GoToLineAt(point); }
    void Release(POINT) override {}
    bool TakesClicks() const override { return true; }

private:
    ScoutLines& lines;
};
