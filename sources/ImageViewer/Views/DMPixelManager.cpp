#include "ImageViewer/Views/DMPixelManager.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/VideoOutputs/DMVideoOutputHelper.h"
#include "ImageViewer/Views/DMPresentationStateManager.h"
#include "LumedraDataModel/Monitors/DMMonitorSetting.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "PixelPipeline/Painters/DMGdiOverlayPainter.h"
#include "Platform/Windows/Monitors.h"

#include <QWidget>

namespace {

constexpr COLORREF black = 0, activeBorder = RGB(250, 250, 250);
constexpr COLORREF selectionMark = RGB(255, 183, 77); // inside the border, so another colour
constexpr const char *waiting = "Retrieving Image...", *noImage = "No Image Available";

// Radiographs that are ready for reading are always scaled smoothly.
bool IsForPresentation(const DMFrame& frame) {
    const auto getText = [&](std::uint32_t tag) { return frame.GetAttributeValue(tag, Relatives::Ancestors); };
    return getText(tag::Modality) == "DX" && getText(tag::PresentationIntentType) == "FOR PRESENTATION";
}

POINT GetMiddle(const RECT& rect) {
    return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

RECT Move(const RECT& rect, int distance) {
    return {rect.left + distance, rect.top + distance, rect.right + distance, rect.bottom + distance};
}

} // namespace

DMPixelManager::DMPixelManager(DMPresentationStateManager& state, QWidget& window)
    : state(state), window(window), textWithoutFrame(waiting) {
    restTimer.setSingleShot(true);
    restTimer.callOnTimeout([this] { UpdateReductionLevel(ReductionContext::None); });
}

DMPixelManager::~DMPixelManager() = default;

RECT DMPixelManager::GetClientRect() const {
    const QSize size = (QSizeF(window.size()) * window.devicePixelRatioF()).toSize();
    return {0, 0, size.width(), size.height()};
}

RECT DMPixelManager::GetViewportRect() const {
    const SIZE size = GetViewportSize();
    return {borderWidth, borderWidth, borderWidth + size.cx, borderWidth + size.cy};
}

SIZE DMPixelManager::GetViewportSize() const {
    const RECT client = GetClientRect();
    return {std::max(client.right - 2 * borderWidth, 0), std::max(client.bottom - 2 * borderWidth, 0)};
}

const TextPlaces& DMPixelManager::GetTextPlaces() const {
    static const TextPlaces none;
    return output ? output->GetTextPlaces() : none;
}

void DMPixelManager::ApplyDisplaySettings() {
    DMMonitorSetting settings;
    settings.Load(); // what cannot be read has its default
    const auto monitor = platform::MonitorFromWindow(&window, platform::MonitorDefault::Nearest);
    const DMMonitorSettingInfo record = settings.GetByName(monitor ? monitor->name : "");
    const bool hasPalette = monitor && monitor->bitsPerPixel == 8;

    drawsInGray = hasPalette || (record.draw8Bits && !record.useDirectDraw);
    if (hasPalette)
        SetVideoOutputType(record.useFast ? VideoOutputType::Fast : VideoOutputType::Gdiplus);
    else if (record.useDirectDraw)
        SetVideoOutputType(VideoOutputType::DirectDraw);
    else
        SetVideoOutputType(record.useFast ? VideoOutputType::Fast : VideoOutputType::Gdi);
    state.SetOutputFlag(drawsInGray);
}

void DMPixelManager::SetVideoOutputType(VideoOutputType type) {
    const auto monitor = platform::MonitorFromWindow(&window, platform::MonitorDefault::Nearest);
    outputType = type;
    output = CreateVideoOutput(type, window, !monitor || monitor->isPrimary);
    if (!output->IsValid()) {
        outputType = VideoOutputType::Gdiplus;
        output = CreateVideoOutput(outputType, window, true);
    }
    Redraw();
}

void DMPixelManager::UpdateReductionLevel(ReductionContext context) {
    constexpr int rest = 300; // milliseconds without a move
    reduction = context;
    if (context == ReductionContext::None)
        restTimer.stop();
    else
        restTimer.start(rest);
    Redraw();
}

void DMPixelManager::Redraw() {
    isOutdated = true;
    window.update();
}

void DMPixelManager::SetViewportBorder(bool active) {
    isActive = active;
    if (output && !isOutdated)
        output->DrawViewportBorder(isActive ? activeBorder : black, borderWidth);
    window.update();
}

void DMPixelManager::MarkSelected(bool selected) {
    isSelected = selected;
    window.update();
}

void DMPixelManager::MarkNoImage(const std::string& reason) {
    textWithoutFrame = noImage;
    if (!reason.empty())
        textWithoutFrame += '\n' + reason;
    window.update();
}

std::string DMPixelManager::FindMessage() const {
    if (!state.GetFrame().IsValid())
        return textWithoutFrame;
    return failedMediator == state.GetMediatorNumber() ? noImage : "";
}

void DMPixelManager::Present(QPainter& painter) {
    if (!output)
        ApplyDisplaySettings();
    if (FindMessage().empty())
        ShowPicture(painter);
    if (const std::string message = FindMessage(); !message.empty()) {
        DrawWindowText(painter, GetClientRect(), message, drawsInGray);
        DrawBorder(painter, GetClientRect(), isActive ? activeBorder : black, borderWidth);
        bitmap = {};
        source = {};
    }
    if (isSelected)
        DrawFrameRectangle(painter, GetViewportRect(), selectionMark, selectionMark, 1);
}

void DMPixelManager::ShowPicture(QPainter& painter) {
    try {
        try {
            TryToShowPicture(painter);
        } catch (const DMException&) {
            if (outputType != VideoOutputType::DirectDraw)
                throw;
            SetVideoOutputType(VideoOutputType::Gdiplus);
            TryToShowPicture(painter);
        }
        textWithoutFrame = waiting; // for the next one
    } catch (const std::exception& exception) {
        LogTrace(LogLevel::Error, exception.what());
        failedMediator = state.GetMediatorNumber();
    }
}

void DMPixelManager::TryToShowPicture(QPainter& painter) {
    if (CanDraw() && (isOutdated || !output->HasSize(GetClientRect())))
        Draw();
    isOutdated = false;
    output->Present(painter, GetClientRect());
}

bool DMPixelManager::CanDraw() const {
    const RECT client = GetClientRect();
    return client.right > borderWidth && client.bottom > borderWidth;
}

void DMPixelManager::Draw() {
    if (state.GetViewPortSize() != GetViewportSize())
        state.SetViewPortSize(GetViewportSize());
    state.UpdateDisplayedImageArea();
    PrepareImage();
    DrawPicture();
}

void DMPixelManager::PrepareImage() {
    const int level = ComputeReductionLevel(state, reduction);
    const Source needed{state.GetMediatorNumber(), GetView(state, level)};
    if (needed == source)
        return;
    state.GetMediator().Render(state, bitmap, level);
    source = needed;
    output->ReleaseScaledBitmap();
}

void DMPixelManager::DrawPicture() {
    const RECT client = GetClientRect(), viewport = GetViewportRect();
    const SIZE imageSize = state.GetFrame().GetImageSize();
    const RECT wholeImage =
        Move(state.GetTransformation().ImageToDisplayIntRect({0, 0, imageSize.cx, imageSize.cy}), borderWidth);
    const bool wasOutside = imageRect.IsEmpty();
    const bool isOutside = !bitmap.IsValid() || ComputeDisplayedImageRect(state, imageSize).IsEmpty();
    imageRect = isOutside
                    ? RECT()
                    : Move(state.GetTransformation().ImageToDisplayIntRect(state.GetDisplayedImageArea()), borderWidth);

    SetDrawOptions();
    if (!output->IsBackBufferValid() || !output->HasSize(client))
        output->CreateBackBuffer(client);
    else if (wasOutside || isOutside)
        output->Clear();
    output->FillOutsideImage(imageRect, viewport);
    if (isOutside) {
        output->DrawLineToBackBuffer(GetMiddle(viewport), GetMiddle(wholeImage));
    } else {
        output->DrawBitmap(bitmap, imageRect);
        DrawOverlays();
    }
    output->DrawViewportBorder(isActive ? activeBorder : black, borderWidth);
}

void DMPixelManager::SetDrawOptions() {
    output->SetDrawOptions({.gray = drawsInGray,
                            .resample = IsForPresentation(state.GetFrame()),
                            .screenScale = window.devicePixelRatioF()});
    output->SetScale(state.GetZoomFactor(), state.GetTransformation().GetAspectRatio());
}

void DMPixelManager::DrawOverlays() {
    const RECT viewport = GetViewportRect();
    output->DrawOverlaySet(state, ClipRect(viewport, imageRect), viewport, false);
}

void DMPixelManager::DrawAnnotations(QPainter& painter, std::span<const DMAnnotation* const> annotations) const {
    const RECT viewport = GetViewportRect();
    const PaintSettings settings{.state = state,
                                 .imageRect = ClipRect(viewport, imageRect),
                                 .offset = {viewport.left, viewport.top},
                                 .screenScale = window.devicePixelRatioF()};
    DMGdiOverlayPainter overlayPainter(painter, settings);
    for (const DMAnnotation* const annotation : annotations)
        overlayPainter.PaintAnnotation(*annotation);
}
