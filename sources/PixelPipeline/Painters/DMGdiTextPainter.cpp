#include "PixelPipeline/Painters/DMGdiTextPainter.h"

#include "PixelPipeline/Painters/OutlinedText.h"
#include "PixelPipeline/Painters/ReadableFont.h"
#include "Platform/Drawing/Drawing.h"
#include "Platform/Drawing/Fonts.h"
#include "Platform/Texts/CutText.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <QPainter>

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

int RoundHalfUp(float value) {
    return static_cast<int>(value + 0.5F);
}

RECT GetRect(POINT corner, SIZE size) {
    return {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy};
}

// Grows from start to end around its middle, as far as the view goes.
std::pair<int, int> Grow(int start, int end, int size, int viewStart, int viewEnd) {
    const int missing = std::min(size, viewEnd - viewStart) - (end - start);
    if (missing <= 0)
        return {start, end};
    const int newStart =
        std::clamp(start - missing / 2, viewStart, std::max(viewEnd - (end - start + missing), viewStart));
    return {newStart, newStart + end - start + missing};
}

// What a text needs for itself: in its last line less than the height of the letters' cells, but a space on both sides.
QRect FindRoom(const RECT& text, int lineHeight) {
    const int space = lineHeight / 4;
    return {text.left - space, text.top, text.Width() + 2 * space, text.Height() - lineHeight + lineHeight * 15 / 16};
}

auto FindTouched(const RECT& text, int lineHeight, const std::vector<QRect>& others) {
    const QRect room = FindRoom(text, lineHeight);
    return std::ranges::find_if(others, [&](const QRect& other) { return other.intersects(room); });
}

// Up or down, until the text touches none of the others.
RECT MoveApart(RECT rect, int lineHeight, bool isDownwards, const std::vector<QRect>& others) {
    const SIZE size{rect.Width(), rect.Height()};
    const auto findTouched = [&] { return FindTouched(rect, lineHeight, others); };
    for (auto touched = findTouched(); touched != others.end(); touched = findTouched()) {
        const int top = isDownwards ? touched->bottom() + 1 : touched->top() - FindRoom(rect, lineHeight).height();
        rect = GetRect({rect.left, top}, size);
    }
    return rect;
}

} // namespace

void DMGdiTextPainter::DrawTextAnnotation(const DMTextAnnotation& annotation) {
    const POINT corner = settings.ImageToDevice(annotation, annotation.GetPosition());
    const auto place = [&](SIZE size, int lineHeight) {
        const RECT rect = GetRect(corner, size);
        const bool isSeen = platform::ToQRect(rect).intersects(platform::ToQRect(platform::GetVisibleRect(device)));
        return isSeen ? PlaceLabel(MoveIntoView(rect), lineHeight) : rect;
    };
    const auto rect = Draw(annotation.GetText(), annotation, settings.imageRect, GetView().Width(), place);
    if (rect && settings.textPlaces)
        (*settings.textPlaces)[&annotation] = settings.DeviceToImage(*rect);
}

void DMGdiTextPainter::DrawFixedText(const DMFixedTextAnnotation& annotation) {
    const RECT& area = fixedTextArea;
    const PointF position = annotation.GetRelativePosition();
    const int x = area.left + RoundHalfUp(position.x * static_cast<float>(area.Width()));
    const int y = area.top + RoundHalfUp(position.y * static_cast<float>(area.Height()));
    const auto place = [&](SIZE size, int lineHeight) {
        const int widthOnTheLeft[] = {0, size.cx / 2, size.cx}; // by the alignment
        const POINT corner{x - widthOnTheLeft[static_cast<int>(annotation.GetAlignment())], y};
        const RECT apart = MoveApart(MoveIntoView(GetRect(corner, size)), lineHeight, position.y < 0.5F, fixedTexts);
        fixedTexts.push_back(FindRoom(apart, lineHeight));
        return apart;
    };
    constexpr int anyWidth = std::numeric_limits<int>::max(); // they are laid out line by line
    Draw(GetFixedText(annotation), annotation, area, anyWidth, place);
}

RECT DMGdiTextPainter::GetView() const {
    const int outline = settings.Scale(1);
    const SIZE border{settings.offset.x + outline, settings.offset.y + outline}; // the same on all sides
    const int navigator =
        settings.state.IsNavigatorShown() ? settings.Scale(DMViewPortPresentationState::navigatorWidth) : 0;
    const RECT visible = platform::GetVisibleRect(device);
    return {visible.left + border.cx, visible.top + border.cy, visible.right - border.cx - navigator,
            visible.bottom - border.cy};
}

RECT DMGdiTextPainter::FindFixedTextArea() const {
    constexpr int readableSize = 500; // where ordinary texts are large enough, in pixels of a screen of 96 dpi
    const RECT &image = settings.imageRect, view = GetView();
    const int size = settings.Scale(readableSize);
    const auto [left, right] = Grow(image.left, image.right, size, view.left, view.right);
    const auto [top, bottom] = Grow(image.top, image.bottom, size, view.top, view.bottom);
    return {left, top, right, bottom};
}

RECT DMGdiTextPainter::MoveIntoView(const RECT& rect) const {
    const RECT view = GetView();
    const POINT corner{std::max(std::min(rect.left, view.right - rect.Width()), view.left),
                       std::max(std::min(rect.top, view.bottom - rect.Height()), view.top)};
    return GetRect(corner, {rect.Width(), rect.Height()});
}

RECT DMGdiTextPainter::PlaceLabel(const RECT& rect, int lineHeight) {
    const auto touched = FindTouched(rect, lineHeight, labels);
    const bool belongsBelow = touched == labels.end() || rect.top >= touched->top();
    for (const bool isDownwards : {belongsBelow, !belongsBelow})
        if (const RECT apart = MoveApart(rect, lineHeight, isDownwards, labels); apart == MoveIntoView(apart)) {
            labels.push_back(FindRoom(apart, lineHeight));
            return apart;
        }
    return rect;
}

std::optional<RECT> DMGdiTextPainter::Draw(const std::string& whole, const DMTextAnnotation& looks, const RECT& picture,
                                           int widestLine, const Place& place) {
    if (whole.empty())
        return std::nullopt;
    constexpr std::size_t mostBytes = 10'000; // more would hide the picture, and megabytes take seconds each time
    const std::string text(platform::CutText(whole, mostBytes));
    const QFont font = MakeReadableFont(looks.GetLogFont(), picture, settings.screenScale);
    const std::vector<std::string> lines = platform::BreakIntoLines(font, text, widestLine);
    const int lineHeight = platform::MeasureText(font, text).cy;
    SIZE size{0, lineHeight * static_cast<int>(lines.size())};
    for (const std::string& line : lines)
        size.cx = std::max(size.cx, platform::MeasureText(font, line).cx);
    const RECT rect = place(size, lineHeight);
    POINT corner{rect.left, rect.top};
    for (const std::string& line : lines) {
        DrawOutlinedText(device, line, {font, settings.GetColor(looks), settings.GetOutline(looks)},
                         GetRect(corner, {size.cx, lineHeight}));
        corner.y += lineHeight;
    }
    return rect;
}
