#pragma once

#include "ImageViewer/VideoOutputs/DMVideoOutput.h"
#include "LumedraInfrastructure/Conversions.h"
#include "PixelPipeline/DMGdiplusBitmap.h"
#include "PixelPipeline/DMPipelineMediator.h"
#include "Platform/PixelPainter.h"
#include "StudyDataModel/DMFrame.h"
#include "StudyDataModel/DMViewPortPresentationState.h"

#include <QWidget>

#include <cmath>
#include <memory>

// Whole pixels, also those that are seen in part
inline RECT RoundOutwards(const RectF& rect) {
    const auto down = [](float edge) { return static_cast<LONG>(std::floor(edge)); };
    const auto up = [](float edge) { return static_cast<LONG>(std::ceil(edge)); };
    return {down(rect.x), down(rect.y), up(rect.x + rect.width), up(rect.y + rect.height)};
}

// Shows one frame through a video output, as the views do.
class StandInView : public QWidget {
public:
    StandInView(const DMFrame& frame, std::unique_ptr<DMVideoOutput> output, SIZE size);

    void Fit();
    void Look(float zoom, PointF centre); // with this point of the image in the middle

    void Render();      // after a change of window, zoom or place
    void DrawPicture(); // after a change of annotations

    DMViewPortPresentationState state;

private:
    void paintEvent(QPaintEvent*) override;

    const DMFrame frame;
    const RECT window;   // in pixels of the screen
    const RECT viewport; // the window without its border
    DMPipelineMediator mediator;
    const std::unique_ptr<DMVideoOutput> output;
    DMGdiplusBitmap bitmap;
    RECT displayedArea, imageRect;
};

inline StandInView::StandInView(const DMFrame& frame, std::unique_ptr<DMVideoOutput> output, SIZE size)
    : frame(frame),
      window{0, 0, size.cx, size.cy},
      viewport{2, 2, size.cx - 2, size.cy - 2},
      mediator(frame),
      output(std::move(output)) {
    resize(QSizeF(size.cx / devicePixelRatioF(), size.cy / devicePixelRatioF()).toSize());
    this->output->SetDrawOptions({.screenScale = devicePixelRatioF()});
    state.SetWindowLevel(frame.GetImagePresentationState()->GetWindowLevel());
    Fit();
}

inline void StandInView::Fit() {
    const SIZE image = frame.GetImageSize();
    const auto getZoom = [](int view, int extent) { return static_cast<float>(view) / static_cast<float>(extent); };
    Look(std::min(getZoom(viewport.Width(), image.cx), getZoom(viewport.Height(), image.cy)),
         {static_cast<float>(image.cx) / 2, static_cast<float>(image.cy) / 2});
}

inline void StandInView::Look(float zoom, PointF centre) {
    const SizeF view{static_cast<float>(viewport.Width()), static_cast<float>(viewport.Height())};
    DMTransformation& transformation = state.GetTransformation();
    transformation.SetZoomFactor(zoom);
    transformation.SetTranslation({view.width / 2 - zoom * centre.x, view.height / 2 - zoom * centre.y});

    const SIZE image = frame.GetImageSize();
    const RECT seen = RoundOutwards(transformation.DisplayToImageRect({0, 0, view.width, view.height}));
    displayedArea = ClipRect({0, 0, image.cx, image.cy}, seen);
    const RECT shown = transformation.ImageToDisplayIntRect(displayedArea);
    imageRect = {shown.left + viewport.left, shown.top + viewport.top, shown.right + viewport.left,
                 shown.bottom + viewport.top};
}

inline void StandInView::Render() {
    state.SetDisplayedImageArea(displayedArea);
    mediator.Render(state, bitmap);
    output->ReleaseScaledBitmap();
    output->SetScale(state.GetZoomFactor(), 1);
    DrawPicture();
}

inline void StandInView::DrawPicture() {
    if (!output->HasSize(window))
        output->CreateBackBuffer(window);
    output->FillOutsideImage(imageRect, viewport);
    output->DrawBitmap(bitmap, imageRect);
    output->DrawOverlaySet(state, ClipRect(viewport, imageRect), viewport, false);
    output->DrawViewportBorder(RGB(250, 250, 250), viewport.left);
    update();
}

inline void StandInView::paintEvent(QPaintEvent*) {
    platform::PixelPainter painter(*this);
    output->Present(painter, window);
}
