#include "ImageViewer/Tools/ReshapeTool.h"

#include "ImageViewer/Commands/AnnotationCommands.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "LumedraInfrastructure/Undo/CCommandHistory.h"
#include "LumedraInfrastructure/Values/Conversions.h"
#include "StudyDataModel/Annotations/Measurements/DMMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"

namespace {

// From where a text belongs to where the view shows it, for want of room
POINT FindShift(const DMTextAnnotation& text, const DMFrameView& view) {
    const TextPlaces& places = view.GetPixelManager().GetTextPlaces();
    const auto found = places.find(&text);
    if (found == places.end())
        return {};
    const DMTransformation transformation = view.GetState().GetTransformationWithoutAspectRatio();
    const RectF shown = transformation.ImageToDisplayRect(RectToRectF(found->second));
    const POINT corner = PointFToPoint(transformation.DisplayToImage({shown.x, shown.y}));
    return {corner.x - text.GetPosition().x, corner.y - text.GetPosition().y};
}

} // namespace

void ReshapeTool::Press(POINT point, Qt::KeyboardModifiers) {
    start = view.GetState().ToOverlayPoint(point);
    if (action == Action::MovePoint) {
        const POINT grabbed = annotation.GetAdjustmentPoint(annotation.GetCurrentAdjustmentPoint());
        fromClick = {grabbed.x - start.x, grabbed.y - start.y};
    }
    if (const auto* const text = dynamic_cast<const DMTextAnnotation*>(&annotation); text && action == Action::MoveAll)
        shift = FindShift(*text, view);
}

POINT ReshapeTool::GetTravel(POINT point) const {
    const POINT place = view.GetState().ToOverlayPoint(point);
    return {place.x - start.x, place.y - start.y};
}

void ReshapeTool::Drag(POINT point) {
    if (!commands.IsSelected(annotation))
        return; // it may be gone
    const POINT travel = GetTravel(point);
    const bool isFixed = action == Action::MoveAll && !annotation.IsMovable();
    if (isFixed || (!hasMoved && travel == POINT()))
        return;
    hasMoved = true;
    const POINT place = view.GetState().ToOverlayPoint(point);
    switch (action) {
    case Action::MovePoint:
        annotation.MoveAdjustmentPoint({place.x + fromClick.x, place.y + fromClick.y});
        break;
    case Action::Turn:
        annotation.RotateWithHandle(place);
        break;
    case Action::MoveAll:
        annotation.SetTextOffset({travel.x + shift.x, travel.y + shift.y}); // it is drawn there, and moved in the end
        break;
    }
    if (auto* const measurement = dynamic_cast<DMMeasurementAnnotation*>(&annotation); action != Action::MoveAll)
        if (measurement)
            measurement->ApplyCalibration();
    commands.OnReshaped();
}

void ReshapeTool::Release(POINT point) {
    Drag(point);
    if (!hasMoved)
        return;
    if (commands.IsSelected(annotation)) {
        commands.PutDown();
        commands.OnAnnotationsChanged();
    }
    CCommandHistory::Instance().AddCommand(std::move(move));
}
