#include "ImageViewer/Views/MammogramScale.h"

#include "ImageViewer/Frames/DMImageViewerFrameWnd.h"
#include "ImageViewer/Views/DMFrameViewBase.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/MammographyView.h"

#include <algorithm>
#include <limits>
#include <vector>

namespace {

bool HasWindowForItself(const DMFrameViewBase& view) {
    const auto* const frame = dynamic_cast<const DMImageViewerFrameWnd*>(view.GetParentFrame());
    return frame && frame->HasEnlargedViewport();
}

// In millimetres; 0 when the view has a scale of its own
float FindHeight(const DMFrameViewBase& view) {
    const DMImage* const image = view.GetCurrentImage();
    const bool isBesideOthers =
        view.GetPlace() && !view.HasOwnScale() && view.GetState().FindFittingZoom() > 0 && !HasWindowForItself(view);
    return image && isBesideOthers && IsMammogram(*image) ? static_cast<float>(image->GetToldHeight().value_or(0)) : 0;
}

} // namespace

void FitMammogramsAlike(const DMLumedraDoc& document) {
    std::vector<std::pair<DMFrameViewBase*, float>> heights;
    float largest = 0;
    for (platform::View* const each : document.GetViews())
        if (auto* const view = dynamic_cast<DMFrameViewBase*>(each)) {
            heights.emplace_back(view, FindHeight(*view));
            largest = std::max(largest, heights.back().second);
        }
    constexpr float none = std::numeric_limits<float>::infinity();
    const auto takesPart = [=](float height) { return height > 0 && 2 * height >= largest; }; // others would be stamps
    const auto getPixelSize = [](const DMFrameViewBase& view, float height) {
        return height / static_cast<float>(view.GetCurrentImage()->GetRows());
    };
    float scale = none; // pixels of the screen for a millimetre
    for (const auto& [view, height] : heights)
        if (takesPart(height))
            scale = std::min(scale, view->GetState().FindFittingZoom() / getPixelSize(*view, height));
    for (const auto& [view, height] : heights)
        if (view->GetState().LimitFit(takesPart(height) ? scale * getPixelSize(*view, height) : none))
            view->Redraw();
}
