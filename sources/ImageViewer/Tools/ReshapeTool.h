#pragma once

#include "ImageViewer/Commands/AnnotationEdit.h"
#include "ImageViewer/Views/MouseTool.h"

class AnnotationCommands;
class DMFrameView;

// Drags an annotation, one of its points, or the handle that turns it.
class ReshapeTool : public MouseTool {
public:
    enum class Action { MovePoint, MoveAll, Turn };

    ReshapeTool(DMFrameView& view, AnnotationCommands& commands, DMAnnotation& annotation, Action action)
        : view(view),
          commands(commands),
          annotation(annotation),
          action(action),
          move(std::make_unique<AnnotationEdit>(view, annotation)) {}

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
    std::unique_ptr<AnnotationEdit> move;
    POINT start;     // in the coordinates of annotations, as is the next one
    POINT fromClick; // to the point that is moved
    POINT shift{};   // of a text that had to make way
    bool hasMoved = false;
};
