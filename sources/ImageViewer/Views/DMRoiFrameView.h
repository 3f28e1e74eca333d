#pragma once

#include "ImageViewer/Views/DMMagnifierPixelManager.h"
#include "ImageViewer/Views/DMPresentationStateManager.h"

#include <QWidget>

class DMFrameViewBase;

// A glass over a viewport, which shows a part of the same frame in another way.
class DMRoiFrameView : public QWidget {
public:
    DMRoiFrameView(DMFrameViewBase& view, int side); // in pixels of the screen

    // What the viewport has at the point stays there. The point is in the middle of the glass as far as there is room.
    void LookAt(POINT point, float magnification, const DMWindowLevel& window);

private:
    void paintEvent(QPaintEvent* event) override;

    DMFrameViewBase& view;
    DMPresentationStateManager state;
    DMMagnifierPixelManager pixels{state, *this};
};
