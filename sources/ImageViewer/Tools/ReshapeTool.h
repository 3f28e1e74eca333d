#pragma once

#include "ImageViewer/Views/MouseTool.h"

class AnnotationCommands;
class DMAnnotation;
class DMFrameView;

// Drags an annotation, one of its points, or the handle that turns it.
class ReshapeTool : public MouseTool {
public:
    enum class Action { MovePoint, MoveAll, Turn };

    ReshapeTool(DMFrameView& view, AnnotationCommands& commands, DMAnnotation& annotation, Action action)
        : view(view), commands(commands), annotation(annotation), action(action) {}

    void Press(POINT point, Qt::KeyboardModifiers modifiers) override;
    void Drag(POINT point) override;
    void Release(POINT point) override;
    bool TakesClicks() const override { return true; }

private:
    POINT GetTravel(POINT point) const;

    DMFrameView& view;
    AnnotationCommands& commands;
    DMAnnotation& annotation;
    const Action action;
    POINT start; // in the coordinates of annotations
    bool hasMoved = false;
};
