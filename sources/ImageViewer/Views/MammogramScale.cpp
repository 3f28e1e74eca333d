#include "ImageViewer/Views/MammogramScale.h"

#include "ImageViewer/Frames/DMImageViewerFrameWnd.h"
#include "ImageViewer/Views/DMFrameViewBase.h"
#include "LumedraDataModel/DMLumedraDoc.h"
#include "LumedraDataModel/Hanging/MammographyView.h"

#include <algorithm>
#include <limits>
#include <vector>

namespace {

struct FittedMammogram {
    DMFrameViewBase* view;
    float pixelSize; // in millimetres; 0: it has its own scale
};

bool HasWindowForItself(const DMFrameViewBase& view) {
    const auto* const frame = dynamic_cast<const DMImageViewerFrameWnd*>(view.GetParentFrame());
    return frame && frame->HasEnlargedViewport();
}

float FindPixelSize(const DMFrameViewBase& view) {
    const DMImage* const image = view.GetCurrentImage();
    const bool isBesideOthers = view.GetPlace() && view.GetState().FindFittingZoom() > 0 && !HasWindowForItself(view);
    if (!image || !isBesideOthers || !IsMammogram(*image))
        return 0;
    return static_cast<float>(image->GetToldHeight().value_or(0) / image->GetRows());
}

} // namespace

void FitMammogramsAlike(const DMLumedraDoc& document) {
    constexpr float none = std::numeric_limits<float>::infinity();
    std::vector<FittedMammogram> views;
    for (platform::View* const each : document.GetViews())
        if (auto* const view = dynamic_cast<DMFrameViewBase*>(each))
            views.push_back({view, FindPixelSize(*view)});
    float scale = none; // pixels of the screen for a millimetre
    for (const auto& [view, pixelSize] : views)
        if (pixelSize > 0)
            scale = std::min(scale, view->GetState().FindFittingZoom() / pixelSize);
    for (const auto& [view, pixelSize] : views)
        if (view->GetState().LimitFit(pixelSize > 0 ? scale * pixelSize : none))
            view->Redraw();
}
