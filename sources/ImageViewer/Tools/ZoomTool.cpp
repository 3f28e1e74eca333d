#include "ImageViewer/Tools/ZoomTool.h"

#include "ImageViewer/Views/DMFrameViewBase.h"

#include <cmath>

void ZoomTool::Press(POINT point, Qt::KeyboardModifiers) {
    start = point;
    lastY = point.y;
}

void ZoomTool::Drag(POINT point) {
    constexpr float pixelsToDouble = 100;
    view.GetPixelManager().UpdateReductionLevel(ReductionContext::Panning);
    view.ZoomAbout(std::exp2(static_cast<float>(lastY - point.y) / pixelsToDouble), start);
    lastY = point.y;
}

void ZoomTool::Release(POINT) {
    view.GetPixelManager().UpdateReductionLevel(ReductionContext::None);
}
