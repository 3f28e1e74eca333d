#pragma once

#include "ImageViewer/Views/DMRoiFrameView.h"
#include "ImageViewer/Views/MouseTool.h"

#include <QPointer>

class DMFrameView;

// While the button is down, a glass at the mouse magnifies the image or, as a light box, gives it another window. In
// paired mode the other viewport has one, too.
class GlassTool : public MouseTool {
public:
    GlassTool(DMFrameView& view, bool isLightBox);
    ~GlassTool() override;

    void Press(POINT point, Qt::KeyboardModifiers modifiers) override;
    void Drag(POINT point) override;
    void Release(POINT point) override;
    void OnLeavingFrame() override;
    bool TakesClicks() const override { return true; } // a short look

private:
    using Glass = QPointer<DMRoiFrameView>; // it belongs to its viewport, which may go meanwhile

    void LookThrough(Glass& glass, DMFrameViewBase& viewport, POINT point) const;
    DMWindowLevel FindWindow(DMPresentationStateManager& state, POINT point) const;
    void TakeAway();

    DMFrameView& view;
    const bool isLightBox;
    Glass ownGlass, pairedGlass;
};
