#pragma once

#include "ImageViewer/Views/MouseTool.h"

#include <memory>

class DMFrameView;
class DMRoiFrameView;
class DMWindowLevel;

// While the button is down, a glass at the mouse magnifies the image or, as a light box, gives it another window.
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
    DMWindowLevel FindWindow(POINT point) const;

    DMFrameView& view;
    const bool isLightBox;
    std::unique_ptr<DMRoiFrameView> glass;
};
