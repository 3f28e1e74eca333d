#include "ImageViewer/Views/DMRoiFrameView.h"

#include "ImageViewer/Views/DMFrameViewBase.h"
#include "Platform/Drawing/PixelPainter.h"

DMRoiFrameView::DMRoiFrameView(DMFrameViewBase& view, int side)
    : QWidget(&view), view(view), state(view.GetState().GetFrame()) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_TransparentForMouseEvents);
    const int length = qRound(side / devicePixelRatioF());
    resize(QSize(length, length).boundedTo(view.size()));
    state.SetViewPortSize(pixels.GetViewportSize());
}

void DMRoiFrameView::LookAt(POINT point, float magnification, const DMWindowLevel& window) {
    if (!(state.GetFrame() == view.GetState().GetFrame()))
        state.SetFrame(view.GetState().GetFrame());
    const RECT viewport = view.GetPixelManager().GetViewportRect();
    const QPointF place = QPointF(point.x + viewport.left, point.y + viewport.top) / devicePixelRatioF();
    const QPoint corner = place.toPoint() - rect().center();
    move(std::clamp(corner.x(), 0, view.width() - width()), std::clamp(corner.y(), 0, view.height() - height()));

    const RECT glass = pixels.GetViewportRect();
    const QPointF origin = QPointF(pos()) * devicePixelRatioF() + QPointF(glass.left, glass.top);
    const PointF target{static_cast<float>(point.x), static_cast<float>(point.y)};
    state.SetLook(view.GetState().GetLook());
    state.SetWindowLevel(window);
    state.ZoomAbout(magnification, target);
    state.PanBy(static_cast<float>(viewport.left - origin.x()), static_cast<float>(viewport.top - origin.y()));
    pixels.Redraw();
}

void DMRoiFrameView::paintEvent(QPaintEvent*) {
    platform::PixelPainter painter(*this);
    if (state.GetFrame() == view.GetState().GetFrame()) // else its image may have been deleted
        pixels.Present(painter);
}
