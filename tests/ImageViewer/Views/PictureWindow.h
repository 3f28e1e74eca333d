#pragma once

#include "ImageViewer/Views/DMPixelManager.h"
#include "ImageViewer/Views/DMPresentationStateManager.h"
#include "Platform/Drawing/PixelPainter.h"

#include <QWidget>

// A window that shows a frame and nothing else. The size is in pixels of the screen.
class PictureWindow : public QWidget {
public:
    explicit PictureWindow(SIZE size) {
        setAttribute(Qt::WA_OpaquePaintEvent);
        resize(QSizeF(size.cx / devicePixelRatioF(), size.cy / devicePixelRatioF()).toSize());
        state.SetViewPortSize(pixels.GetViewportSize());
    }
    PictureWindow(SIZE size, const DMFrame& frame) : PictureWindow(size) { state.SetFrame(frame); }

    // What a user would see now
    QImage Show() {
        pixels.Redraw();
        return grab().toImage().convertToFormat(QImage::Format_RGB32);
    }

    DMPresentationStateManager state;
    DMPixelManager pixels{state, *this};

private:
    void paintEvent(QPaintEvent*) override {
        platform::PixelPainter painter(*this);
        pixels.Present(painter);
    }
};
