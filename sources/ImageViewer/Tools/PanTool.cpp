#include "ImageViewer/Tools/PanTool.h"

#include "ImageViewer/Views/DMFrameViewBase.h"

void PanTool::Press(POINT point, Qt::KeyboardModifiers) {
    last = point;
}

void PanTool::Drag(POINT point) {
    view.GetPixelManager().UpdateReductionLevel(ReductionContext::Panning);
    view.PanBy({point.x - last.x, point.y - last.y});
    last = point;
}

void PanTool::Release(POINT) {
    view.GetPixelManager().UpdateReductionLevel(ReductionContext::None);
}
