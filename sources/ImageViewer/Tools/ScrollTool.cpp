#include "ImageViewer/Tools/ScrollTool.h"

#include "ImageViewer/Views/DMFrameViewBase.h"

#include <utility>

void ScrollTool::Press(POINT point, Qt::KeyboardModifiers) {
    startY = point.y;
}

void ScrollTool::Drag(POINT point) {
    constexpr LONG pixelsForImage = 8;
    const int wanted = (point.y - startY) / pixelsForImage;
    if (const int missing = wanted - std::exchange(steps, wanted); missing != 0) {
        view.GetPixelManager().UpdateReductionLevel(ReductionContext::Navigation);
        view.GetNavigator().StepBy(missing);
    }
}

void ScrollTool::Release(POINT) {
    view.GetPixelManager().UpdateReductionLevel(ReductionContext::None);
}
