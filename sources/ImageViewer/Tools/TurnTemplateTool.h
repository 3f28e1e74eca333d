#pragma once

#include "ImageViewer/Commands/AnnotationEdit.h"
#include "ImageViewer/Views/MouseTool.h"

class AnnotationCommands;
class DMFrameView;
class DMOrthoTemplateAnnotation;

// Turns the template of a prosthesis about its centre, as far as the mouse goes round it.
class TurnTemplateTool : public MouseTool {
public:
    TurnTemplateTool(DMFrameView& view, AnnotationCommands& commands, DMOrthoTemplateAnnotation& annotation)
        : view(view), commands(commands), annotation(annotation) {}

    void Press(POINT point, Qt::KeyboardModifiers modifiers) override;
    void Drag(POINT point) override;
    void Release(POINT point) override;

private:
    DMFrameView& view;
    AnnotationCommands& commands;
    DMOrthoTemplateAnnotation& annotation; // as long as it is selected
    POINT anchor;                          // in the coordinates of annotations
    float angleBefore = 0;
    std::unique_ptr<AnnotationEdit> move;
};
