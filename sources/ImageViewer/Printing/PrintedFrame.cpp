#include "ImageViewer/Printing/PrintedFrame.h"

#include "ImageViewer/VideoOutputs/DMVideoOutputHelper.h"
#include "ImageViewer/VideoOutputs/ScaleBitmap.h"
#include "ImageViewer/Views/DMPresentationStateManager.h"
#include "ImageViewer/Views/ViewportTexts.h"
#include "LumedraInfrastructure/Errors/DMException.h"
#include "PixelPipeline/DMGdiplusBitmap.h"
#include "PixelPipeline/Painters/PaintSettings.h"
#include "StudyDataModel/Annotations/DMAnnotationsOverlay.h"
#include "StudyDataModel/Annotations/DMPositionOverlay.h"
#include "StudyDataModel/Images/DMDicomOverlay.h"

#include <QPainter>

#include <algorithm>

namespace {

constexpr int fineSide = 1024; // pixels, of the shorter side of a picture that looks good on paper

void TakeLook(const DMPrintSelection::Item& item, const PrintedLook& look, DMPresentationStateManager& state) {
    const DMFrame& frame = *item.frame;
    if (item.look) {
        const DMWindowLevel windowOfImage = state.GetWindowLevel();
        ApplyPresentationState(*item.look, state);
        if (item.look->GetWindowLevel().GetWidth() == DMWindowLevel::NoWindow)
            state.SetWindowLevel(windowOfImage);
        state.ShareOverlays(*item.look); // the scout lines are the view's
        state.ValidateWindowLevel();
    }
    for (std::size_t i = 0; i < overlayTypeCount; ++i)
        state.ShowOverlay(static_cast<OverlayType>(i), look.shownOverlays[i]);
    state.SetOverlay(OverlayType::Annotations, frame.GetAnnotationsOverlay());
    state.SetFrameNumber(frame.GetFrameNumber());
    const auto* const ownTexts = item.look ? item.look->GetDicomOverlayConfiguration() : nullptr;
    const auto* const chosenTexts = !state.IsOverlayShown(OverlayType::Dicom) ? nullptr
                                    : ownTexts                                ? ownTexts
                                                                              : look.texts;
    const auto texts = std::make_shared<DMDicomOverlay>(chosenTexts, frame.GetImage(), frame.GetFrameNumber());
    AddNotesForPaper(*texts, chosenTexts, frame, state.IsOverlayShown(OverlayType::Annotations), look.areBothSidesOpen);
    state.SetOverlay(OverlayType::Dicom, texts);
    state.ShowOverlay(OverlayType::Dicom, true);
    state.DeleteOverlay(OverlayType::Position);
    state.ShowNavigator(false);
    state.SetOutputFlag(!look.colour);
}

RECT FindShownArea(const DMPresentationStateManager& state) {
    const SIZE size = state.GetFrame().GetImageSize();
    const RECT whole{0, 0, size.cx, size.cy}, shown = ClipRect(whole, state.GetDisplayedImageArea());
    return shown.IsEmpty() ? whole : shown;
}

float FindZoom(SizeF shown, SIZE page) { // for what has this size at a zoom of 1
    const float shorter = std::min(shown.width, shown.height);
    if (shorter <= 0)
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "Displayed image area has zero width or height\n");
    constexpr float greatestZoom = 32;
    const float fine = std::floor(fineSide / shorter) + 1;
    return std::min(
        {fine, greatestZoom, static_cast<float>(page.cx) / shown.width, static_cast<float>(page.cy) / shown.height});
}

RectF FindPlace(const RECT& area, const DMTransformation& transformation) {
    return transformation.ImageToDisplayRect({static_cast<float>(area.left), static_cast<float>(area.top),
                                              static_cast<float>(area.Width()), static_cast<float>(area.Height())});
}

// So that the area begins at the corner of the picture.
void Place(const RECT& area, const PrintedLook& look, DMPresentationStateManager& state) {
    DMTransformation place = state.GetTransformation();
    place.SetZoomFactor(1);
    RectF shown = FindPlace(area, place);
    place.SetZoomFactor(FindZoom({shown.width, shown.height}, look.page));
    shown = FindPlace(area, place);
    place.Translate(-shown.x, -shown.y);
    state.SetTransformation(place);
    state.SetDisplayedImageArea(area);
    state.PlacePositionLetters();
}

} // namespace

bool IsShownWide(const DMPrintSelection::Item& item) {
    DMPresentationStateManager state(*item.frame);
    if (item.look)
        ApplyPresentationState(*item.look, state);
    const RectF shown = FindPlace(FindShownArea(state), state.GetTransformation());
    return shown.width > shown.height;
}

QImage DrawPrintedFrame(const DMPrintSelection::Item& item, const PrintedLook& look) {
    DMPresentationStateManager state(*item.frame);
    TakeLook(item, look, state);
    const RECT area = FindShownArea(state);
    Place(area, look, state);

    DMGdiplusBitmap bitmap;
    const RECT place = state.GetTransformation().ImageToDisplayIntRect(area);
    QImage picture(place.Width(), place.Height(), QImage::Format_RGB32);
    if (picture.isNull() || !state.GetMediator().Render(state, bitmap))
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "The image cannot be drawn for printing.\n");
    picture.fill(Qt::black);
    ScaleBitmap(bitmap, picture, place, Scaling::Smooth, !look.colour);

    constexpr COLORREF white = RGB(255, 255, 255);
    const int shorter = std::min(place.Width(), place.Height());
    QPainter painter(&picture);
    DrawOverlays(painter, {.state = state,
                           .imageRect = {0, 0, place.Width(), place.Height()},
                           .overrideColor = look.colour ? std::nullopt : std::optional(white),
                           .overrideLineThickness = 2.0,
                           .screenScale = std::max(1.0, 1.0 * shorter / fineSide)});
    return picture;
}
