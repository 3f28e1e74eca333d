#include "PixelPipeline/Painters/DMGdiTextPainter.h"

#include "PixelPipeline/Painters/OutlinedText.h"
#include "Platform/Drawing.h"
#include "Platform/Fonts.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

namespace {

int RoundHalfUp(float value) {
    return static_cast<int>(value + 0.5F);
}

RECT GetRect(POINT corner, SIZE size) {
    return {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy};
}

} // namespace

std::optional<QFont> DMGdiTextPainter::MakeFont(const DMTextAnnotation& annotation) const {
    constexpr float designSize = 400; // of the picture that font heights are made for
    const int pictureSize = std::min(std::abs(settings.imageRect.Width()), std::abs(settings.imageRect.Height()));
    LOGFONT font = annotation.GetLogFont();
    font.lfHeight = RoundHalfUp(static_cast<float>(font.lfHeight) * static_cast<float>(pictureSize) / designSize);
    if (font.lfHeight == 0)
        return std::nullopt;
    return platform::ToQFont(font);
}

void DMGdiTextPainter::DrawTextAnnotation(const DMTextAnnotation& annotation) {
    const POINT corner = settings.ImageToDevice(annotation, annotation.GetPosition());
    const auto place = [&](SIZE size) {
        const RECT rect = GetRect(corner, size);
        return platform::GetVisibleRect(device).Contains(corner) ? MoveIntoView(rect) : rect;
    };
    const auto rect = Draw(annotation.GetText(), annotation, place);
    if (rect && settings.textPlaces)
        (*settings.textPlaces)[&annotation] = settings.DeviceToImage(*rect);
}

void DMGdiTextPainter::DrawFixedText(const DMFixedTextAnnotation& annotation) {
    const RECT& image = settings.imageRect;
    const PointF position = annotation.GetRelativePosition();
    const int x = image.left + RoundHalfUp(position.x * static_cast<float>(image.Width()));
    const int y = image.top + RoundHalfUp(position.y * static_cast<float>(image.Height()));
    const auto place = [&](SIZE size) {
        const int widthOnTheLeft[] = {0, size.cx / 2, size.cx}; // by the alignment
        const POINT corner{x - widthOnTheLeft[static_cast<int>(annotation.GetAlignment())], y};
        return MoveIntoView(GetRect(corner, size));
    };
    Draw(GetFixedText(annotation), annotation, place);
}

RECT DMGdiTextPainter::MoveIntoView(const RECT& rect) const {
    const int outline = settings.Scale(1);
    const RECT visible = platform::GetVisibleRect(device);
    const SIZE border{settings.offset.x + outline, settings.offset.y + outline}; // the same on all sides
    const POINT corner{
        std::max(std::min(rect.left, visible.right - border.cx - rect.Width()), visible.left + border.cx),
        std::max(std::min(rect.top, visible.bottom - border.cy - rect.Height()), visible.top + border.cy)};
    return GetRect(corner, {rect.Width(), rect.Height()});
}

std::optional<RECT> DMGdiTextPainter::Draw(const std::string& text, const DMTextAnnotation& looks,
                                           const std::function<RECT(SIZE)>& place) {
    const auto font = MakeFont(looks);
    if (text.empty() || !font)
        return std::nullopt;
    const RECT rect = place(platform::MeasureText(*font, text));
    DrawOutlinedText(device, text, {*font, settings.GetColor(looks), settings.GetOutline(looks)}, rect);
    return rect;
}
