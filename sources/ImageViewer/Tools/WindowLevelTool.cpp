#include "ImageViewer/Tools/WindowLevelTool.h"

#include "ImageViewer/Views/DMFrameViewBase.h"

void WindowLevelTool::Press(POINT point, Qt::KeyboardModifiers) {
    if (view.GetState().GetFrame().IsColor())
        return;
    start = point;
    atStart = view.GetState().GetWindowLevel();
    view.GetPixelManager().UpdateReductionLevel(ReductionContext::WindowLevel);
}

void WindowLevelTool::Drag(POINT point) {
    if (!atStart)
        return;
    const double step = std::max(1., atStart->GetWidth() / 400); // for each pixel
    const double width = std::max(1., atStart->GetWidth() + step * (point.x - start.x));
    const double centre = atStart->GetCenter() + step * (point.y - start.y);
    view.ChangeWindowLevel(centre, width);
}

void WindowLevelTool::Release(POINT) {
    view.GetPixelManager().UpdateReductionLevel(ReductionContext::None);
}
