#pragma once

#include "ImageViewer/Views/DMFrameView.h"

#include <QPointer>

// While a dialog is open, the viewport may go, or show somebody else's image.
class ShownFrame {
public:
    explicit ShownFrame(DMFrameView& view) : view(&view), frame(view.GetState().GetFrame()) {}

    bool IsStillShown() const { return view && frame.GetImage() && view->GetState().GetFrame() == frame; }

private:
    const QPointer<DMFrameView> view;
    const DMFrame frame;
};
