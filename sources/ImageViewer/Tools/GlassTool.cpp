#include "ImageViewer/Tools/GlassTool.h"

#include "ImageViewer/Tools/ViewingToolSettings.h"
#include "ImageViewer/Views/DMFrameView.h"
#include "ImageViewer/Views/DMRoiFrameView.h"

GlassTool::GlassTool(DMFrameView& view, bool isLightBox) : view(view), isLightBox(isLightBox) {}

GlassTool::~GlassTool() = default;

void GlassTool::Press(POINT point, Qt::KeyboardModifiers) {
    view.setCursor(Qt::BlankCursor); // it would hide what the user looks at
    Drag(point);
}

void GlassTool::Drag(POINT point) {
    if (!view.GetState().GetFrame().IsValid())
        return;
    const ViewingToolSettings& settings = GetViewingToolSettings();
    if (!glass)
        glass = std::make_unique<DMRoiFrameView>(view, isLightBox ? settings.lightBoxSize : settings.glassSize);
    glass->LookAt(point, isLightBox ? 1 : static_cast<float>(settings.magnification) / 100, FindWindow(point));
    glass->show();
}

void GlassTool::Release(POINT) {
    glass.reset();
    view.UpdateCursor();
}

// Its image may be deleted. The next movement shows the new frame.
void GlassTool::OnLeavingFrame() {
    glass.reset();
}

DMWindowLevel GlassTool::FindWindow(POINT point) const {
    DMPresentationStateManager& state = view.GetState();
    const DMWindowLevel& shown = state.GetWindowLevel();
    if (!isLightBox || state.GetFrame().IsColor())
        return shown;
    const ViewingToolSettings& settings = GetViewingToolSettings();
    if (settings.lightBoxWidth > 0)
        return {static_cast<double>(settings.lightBoxCentre), static_cast<double>(settings.lightBoxWidth)};
    const auto pixel = state.FindPixel(point);
    return {pixel ? state.GetMediator().GetPixelValue(*pixel) : shown.GetCenter(), std::max(1., shown.GetWidth() / 2)};
}
