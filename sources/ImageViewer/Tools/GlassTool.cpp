#include "ImageViewer/Tools/GlassTool.h"

#include "ImageViewer/Tools/ViewingToolSettings.h"
#include "ImageViewer/Views/DMFrameView.h"

GlassTool::GlassTool(DMFrameView& view, bool isLightBox) : view(view), isLightBox(isLightBox) {}

GlassTool::~GlassTool() {
    TakeAway();
}

void GlassTool::Press(POINT point, Qt::KeyboardModifiers) {
    view.setCursor(Qt::BlankCursor); // it would hide what the user looks at
    Drag(point);
}

void GlassTool::Drag(POINT point) {
    LookThrough(ownGlass, view, point);
    if (DMFrameViewBase* const paired = FindPairedView(view))
        LookThrough(pairedGlass, *paired, FindSamePlace(view, point, *paired));
}

void GlassTool::LookThrough(Glass& glass, DMFrameViewBase& viewport, POINT point) const {
    if (!viewport.GetState().GetFrame().IsValid())
        return;
    const ViewingToolSettings& settings = GetViewingToolSettings();
    if (!glass)
        glass = new DMRoiFrameView(viewport, isLightBox ? settings.lightBoxSize : settings.glassSize);
    glass->LookAt(point, isLightBox ? 1 : static_cast<float>(settings.magnification) / 100,
                  FindWindow(viewport.GetState(), point));
    glass->show();
}

void GlassTool::TakeAway() {
    delete ownGlass;
    delete pairedGlass;
}

void GlassTool::Release(POINT) {
    TakeAway();
    view.UpdateCursor();
}

// Its image may be deleted. The next movement shows the new frame.
void GlassTool::OnLeavingFrame() {
    TakeAway();
}

DMWindowLevel GlassTool::FindWindow(DMPresentationStateManager& state, POINT point) const {
    const DMWindowLevel& shown = state.GetWindowLevel();
    if (!isLightBox || state.GetFrame().IsColor())
        return shown;
    const ViewingToolSettings& settings = GetViewingToolSettings();
    if (settings.lightBoxWidth > 0)
        return {static_cast<double>(settings.lightBoxCentre), static_cast<double>(settings.lightBoxWidth)};
    const auto pixel = state.FindPixel(point);
    return {pixel ? state.GetMediator().GetPixelValue(*pixel) : shown.GetCenter(), std::max(1., shown.GetWidth() / 2)};
}
