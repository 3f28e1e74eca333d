#include "ImageViewer/VideoOutputs/DMVideoOutputHelper.h"

#include "PixelPipeline/Painters/DMGdiOverlayPainter.h"
#include "PixelPipeline/Painters/ReadableFont.h"
#include "Platform/Drawing/Drawing.h"
#include "Platform/Drawing/Picture.h"
#include "StudyDataModel/Annotations/Shapes/DMTextAnnotation.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <QPainter>

#include <algorithm>

using namespace platform;

namespace {

constexpr COLORREF black = 0;

void SetOutlinePen(QPainter& device, COLORREF color) {
    device.setPen(MakePen(color));
    device.setBrush(Qt::NoBrush);
}

} // namespace

void FillAroundImage(QPainter& device, const RECT& imageRect, const RECT& viewportRect) {
    const auto& [left, top, right, bottom] = viewportRect;
    if (imageRect.IsEmpty())
        return FillRect(device, viewportRect, black);
    const RECT bands[] = {{left, top, imageRect.left, bottom},
                          {imageRect.right, top, right, bottom},
                          {imageRect.left, top, right, imageRect.top},
                          {imageRect.left, imageRect.bottom, right, bottom}};
    for (const RECT& band : bands)
        if (!band.IsEmpty())
            FillRect(device, band, black);
}

void DrawBorder(QPainter& device, const RECT& rect, COLORREF color, int width) {
    const auto& [left, top, right, bottom] = rect;
    const RECT sides[] = {{left, top, right, top + width},
                          {left, bottom - width, right, bottom},
                          {left, top, left + width, bottom},
                          {right - width, top, right, bottom}};
    for (const RECT& side : sides)
        FillRect(device, side, color);
}

void DrawFrameRectangle(QPainter& device, const RECT& rect, COLORREF outerColor, COLORREF innerColor, int width) {
    DrawBorder(device, rect, outerColor, width);
    DrawBorder(device, {rect.left + width, rect.top + width, rect.right - width, rect.bottom - width}, innerColor,
               width);
}

void DrawRectangleOutline(QPainter& device, COLORREF color, const RECT& rect) {
    SetOutlinePen(device, color);
    DrawRectangle(device, rect);
}

void DrawEllipseOutline(QPainter& device, COLORREF color, const RECT& rect) {
    SetOutlinePen(device, color);
    DrawEllipse(device, rect);
}

void DrawOverlays(QPainter& device, const PaintSettings& settings) {
    std::vector<const DMOverlay*> overlays;
    for (const OverlayType type : // the letters at the edges keep their places before texts on the image
         {OverlayType::Position, OverlayType::Annotations, OverlayType::ScoutLines, OverlayType::Dicom}) {
        const DMOverlay* overlay = settings.state.IsOverlayShown(type) ? settings.state.GetOverlay(type) : nullptr;
        const bool hasLines = type == OverlayType::Annotations || type == OverlayType::ScoutLines;
        if (overlay && (hasLines || !settings.monochrome))
            overlays.push_back(overlay);
    }
    DMGdiOverlayPainter(device, settings).PaintOverlays(overlays);
}

void DrawIconAtPoints(QPainter& device, const Picture& icon, std::span<const POINT> points) {
    const QSize size = icon.GetSize();
    for (const POINT point : points)
        icon.Paint(device, QRect(QPoint(point.x - size.width() / 2, point.y - size.height() / 2), size));
}

void DrawWindowText(QPainter& device, const RECT& window, const std::string& text, bool inGray) {
    FillRect(device, window, black);
    const DMTextAnnotation looks(text, {}, true); // as the user has set them
    device.setFont(MakeReadableFont(looks.GetLogFont(), window, device.device()->devicePixelRatioF()));
    device.setPen(ToQColor(inGray ? ToGray(looks.GetColor()) : looks.GetColor()));
    DrawText(device, text, window, {.alignment = Qt::AlignLeft | Qt::AlignVCenter, .wordBreak = true});
}
