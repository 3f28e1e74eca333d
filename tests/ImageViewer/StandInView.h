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
    static constexpr int borderWidth = 2;

    RECT GetClientRect() const { return {0, 0, size.cx, size.cy}; }
    void paintEvent(QPaintEvent*) override;

    const DMFrame frame;
    const SIZE size; // in pixels of the screen
    DMPipelineMediator mediator;
    const std::unique_ptr<DMVideoOutput> output;
    DMGdiplusBitmap bitmap;
    RECT displayedArea, imageRect;
};

inline StandInView::StandInView(const DMFrame& frame, std::unique_ptr<DMVideoOutput> output, SIZE size)
    : frame(frame), size(size), mediator(frame), output(std::move(output)) {
    resize(QSizeF(size.cx / devicePixelRatioF(), size.cy / devicePixelRatioF()).toSize());
    state.SetWindowLevel(frame.GetImagePresentationState()->GetWindowLevel());
    Fit();
}

inline void StandInView::Fit() {
    const SIZE image = frame.GetImageSize();
    const auto getZoom = [](int view, int extent) { return static_cast<float>(view) / static_cast<float>(extent); };
    Look(std::min(getZoom(size.cx, image.cx), getZoom(size.cy, image.cy)),
         {static_cast<float>(image.cx) / 2, static_cast<float>(image.cy) / 2});
}

inline void StandInView::Look(float zoom, PointF centre) {
    DMTransformation& transformation = state.GetTransformation();
    transformation.SetZoomFactor(zoom);
    transformation.SetTranslation(
        {static_cast<float>(size.cx) / 2 - zoom * centre.x, static_cast<float>(size.cy) / 2 - zoom * centre.y});
    const SIZE image = frame.GetImageSize();
    const RectF shown = transformation.DisplayToImageRect(RectToRectF(GetClientRect()));
    const RECT area = ClipRect({0, 0, image.cx, image.cy}, RoundOutwards(shown));
    displayedArea = area.IsEmpty() ? RECT{} : area;
    imageRect = area.IsEmpty() ? RECT{} : transformation.ImageToDisplayIntRect(area);
}

inline void StandInView::Render() {
    const auto& [left, top, right, bottom] = displayedArea;
    state.SetDisplayedImageArea({left, top, right - 1, bottom - 1});
    mediator.Render(state, bitmap, 0, false);
    output->ReleaseScaledBitmap();
    output->SetScale(state.GetZoomFactor(), 1);
    DrawPicture();
}

inline void StandInView::DrawPicture() {
    const RECT client = GetClientRect();
    const RECT viewport{borderWidth, borderWidth, client.right - borderWidth, client.bottom - borderWidth};
    if (!output->IsBackBufferValid() || !output->HasSize(client))
        output->CreateBackBuffer(client);
    output->FillOutsideImage(imageRect, viewport);
    output->DrawBitmap(bitmap, imageRect);
    output->DrawOverlaySet(state, ClipRect(viewport, imageRect), {}, false);
    output->DrawViewportBorder(RGB(250, 250, 250), borderWidth);
    update();
}

inline void StandInView::paintEvent(QPaintEvent*) {
    platform::PixelPainter painter(*this);
    output->Present(painter, GetClientRect());
}
