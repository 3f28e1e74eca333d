#pragma once

#include "ImageViewer/Views/DMFrameView.h"
#include "Platform/Commands/ImageViewerCommandIds.h"

#include <QPointer>

// While a dialog is open, the viewport may go, or show somebody else's image. A movie stops, so that the answer is
// about what the user sees.
class ShownFrame {
public:
    explicit ShownFrame(DMFrameView& view) : view(&view), frame(view.GetState().GetFrame()) {
        if (view.GetState().IsAnimated())
            view.OnCmdMsg(command::StopMovie, 0, {});
    }

    bool IsStillShown() const { return view && frame.GetImage() && view->GetState().GetFrame() == frame; }

private:
    const QPointer<DMFrameView> view;
    const DMFrame frame;
};
