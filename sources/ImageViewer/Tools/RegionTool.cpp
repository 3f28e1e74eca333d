#include "ImageViewer/Tools/RegionTool.h"

#include "ImageViewer/VideoOutputs/DMVideoOutputHelper.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "StudyDataModel/Annotations/DMAnnotation.h"

#include <algorithm>

void RegionTool::Press(POINT point, Qt::KeyboardModifiers) {
    start = end = FindPixel(point);
    view.ShowMessage({});
}

void RegionTool::Drag(POINT point) {
    end = FindPixel(point);
    view.update();
}

void RegionTool::Release(POINT) {
    view.update();
    DMPipelineMediator& mediator = view.GetState().GetMediator();
    const auto statistics = mediator.ComputeRoiStatistics(GetRegion(), isElliptical);
    if (!statistics)
        return;
    const auto format = [&](double value) { return QString::number(value, 'f', mediator.CountDecimals()); };
    view.ShowMessageOnFrame(
        QString("Min %1 Max %2 Mean %3")
            .arg(format(statistics->minimum), format(statistics->maximum), format(statistics->mean)));
}

void RegionTool::Paint(QPainter& painter) const {
    constexpr COLORREF yellow = RGB(255, 255, 0);
    const RECT region = GetRegion(), viewport = view.GetPixelManager().GetViewportRect();
    const RECT shown = view.GetState().GetTransformation().ImageToDisplayIntRect(
        {region.left, region.top, region.right + 1, region.bottom + 1});
    const RECT outline{shown.left + viewport.left, shown.top + viewport.top, shown.right + viewport.left,
                       shown.bottom + viewport.top};
    (isElliptical ? DrawEllipseOutline : DrawRectangleOutline)(painter, yellow, outline);
}

POINT RegionTool::FindPixel(POINT point) const {
    const SIZE size = view.GetState().GetFrame().GetImageSize();
    const POINT pixel = view.GetState().ToImagePoint(point);
    return {std::clamp(pixel.x, 0, std::max(size.cx - 1, 0)), std::clamp(pixel.y, 0, std::max(size.cy - 1, 0))};
}

RECT RegionTool::GetRegion() const {
    return DMAnnotation::Normalize({start.x, start.y, end.x, end.y});
}
