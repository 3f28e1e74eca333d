#include "ImageViewer/Views/ImageReduction.h"

#include "ImageViewer/Views/DMPresentationStateManager.h"
#include "LumedraDataModel/Settings/Viewing/DMImageReductionSetting.h"

namespace {

bool IsReduced(ReductionContext context) {
    const DMImageReductionConfiguration& configuration = GetImageReductionConfiguration();
    switch (context) {
    case ReductionContext::WindowLevel:
        return configuration.windowLevel;
    case ReductionContext::Panning:
        return configuration.panning;
    case ReductionContext::Thumbnails:
        return configuration.thumbnails;
    case ReductionContext::Navigation:
        return configuration.navigation;
    case ReductionContext::None:
        break;
    }
    return false;
}

} // namespace

DMImageReductionConfiguration& GetImageReductionConfiguration() {
    static DMImageReductionConfiguration configuration = [] {
        DMImageReductionConfiguration stored;
        DMImageReductionSetting(stored).Load(); // what cannot be read has its default
        return stored;
    }();
    return configuration;
}

int ComputeReductionLevel(const DMPresentationStateManager& state, ReductionContext context) {
    const DMImageReductionConfiguration& configuration = GetImageReductionConfiguration();
    const RECT& area = state.GetDisplayedImageArea();
    const auto isLarger = [&](int side) { return 1.0 * area.Width() * area.Height() > 1.0 * side * side; };
    if (!configuration.applyReduction || !IsReduced(context) || state.GetZoomFactor() >= 1)
        return 0;
    if (configuration.reductionLevel2 && isLarger(configuration.reductionLevel2WidthHeight))
        return 2;
    return configuration.reductionLevel1 && isLarger(configuration.reductionLevel1WidthHeight) ? 1 : 0;
}
