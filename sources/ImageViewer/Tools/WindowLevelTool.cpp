#include "ImageViewer/Tools/WindowLevelTool.h"

#include "ImageViewer/Commands/WindowChange.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "Platform/Commands/ImageViewerCommandIds.h"

#include <cmath>

WindowLevelTool::WindowLevelTool(DMFrameView& view) : view(view) {}

WindowLevelTool::~WindowLevelTool() = default;

void WindowLevelTool::Press(POINT point, Qt::KeyboardModifiers) {
    const DMFrame& frame = view.GetState().GetFrame();
    if (!frame.IsValid() || frame.IsColor())
        return;
    start = point;
    atStart = view.GetState().GetWindowLevel();
    change = std::make_unique<WindowChange>(view, command::WindowLevelTool);
}

void WindowLevelTool::Drag(POINT point) {
    if (!atStart)
        return;
    const double smallest = std::pow(10, -view.GetState().GetMediator().CountDecimals()); // that tells values apart
    const double step = std::max(smallest, atStart->GetWidth() / 400);                    // for each pixel
    const double width = std::max(smallest, atStart->GetWidth() + step * (point.x - start.x));
    const double centre = atStart->GetCenter() + step * (point.y - start.y);
    view.GetPixelManager().UpdateReductionLevel(ReductionContext::WindowLevel);
    change->Show({centre, width});
}

void WindowLevelTool::Release(POINT) {
    if (change)
        WindowChange::Record(std::move(change));
    view.GetPixelManager().UpdateReductionLevel(ReductionContext::None);
}
