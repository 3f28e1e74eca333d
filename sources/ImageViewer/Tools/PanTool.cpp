#include "ImageViewer/Tools/PanTool.h"

#include "ImageViewer/Views/DMFrameViewBase.h"

void PanTool::Press(POINT point, Qt::KeyboardModifiers) {
    last = point;
    view.GetPixelManager().UpdateReductionLevel(ReductionContext::Panning);
}

void PanTool::Drag(POINT point) {
    view.GetState().PanBy(static_cast<float>(point.x - last.x), static_cast<float>(point.y - last.y));
    last = point;
    view.Redraw();
}

void PanTool::Release(POINT) {
    view.GetPixelManager().UpdateReductionLevel(ReductionContext::None);
}
