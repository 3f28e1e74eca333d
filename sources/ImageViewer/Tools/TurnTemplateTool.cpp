#include "ImageViewer/Tools/TurnTemplateTool.h"

#include "ImageViewer/Commands/AnnotationCommands.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "StudyDataModel/Annotations/Joints/DMOrthoTemplateAnnotation.h"

void TurnTemplateTool::Press(POINT point, Qt::KeyboardModifiers) {
    anchor = view.GetState().ToOverlayPoint(point);
    angleBefore = annotation.GetAngle();
    move = std::make_unique<AnnotationEdit>(view, annotation);
    commands.Select(&annotation);
    annotation.BeginRotation();
}

void TurnTemplateTool::Drag(POINT point) {
    if (!commands.IsSelected(annotation))
        return;
    annotation.Rotate(anchor, view.GetState().ToOverlayPoint(point));
    commands.OnReshaped();
}

void TurnTemplateTool::Release(POINT point) {
    if (!commands.IsSelected(annotation))
        return;
    annotation.Rotate(anchor, view.GetState().ToOverlayPoint(point));
    annotation.EndRotation();
    if (annotation.GetAngle() == angleBefore)
        return view.Redraw();
    commands.OnAnnotationsChanged();
    CCommandHistory::Instance().AddCommand(std::move(move));
}
