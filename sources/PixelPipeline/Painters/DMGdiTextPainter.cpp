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
#include <set>
#include <tuple>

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
    labels.push_back(&annotation);
}

void DMGdiTextPainter::DrawLabels() {
    const auto note = [&](const DMTextAnnotation& label, const RECT& rect) {
        if (settings.textPlaces)
            (*settings.textPlaces)[&label] = settings.DeviceToImage(rect);
    };
    const auto draw = [&](const DMTextAnnotation& label, const Lines& lines, const RECT& rect) {
        Draw(lines, label, rect);
        note(label, rect);
    };
    struct Crowded {
        const DMTextAnnotation& label;
        Lines lines;
        RECT wanted;
    };
    std::vector<Crowded> crowded;
    std::vector<QRect> taken;
    for (const DMTextAnnotation* const label : std::exchange(labels, {})) {
        const Lines lines = BreakIntoLines(label->GetText(), *label, settings.imageRect, GetView().Width());
        if (lines.texts.empty())
            continue;
        const POINT corner = settings.ImageToDevice(*label, label->GetPosition());
        const RECT rect = GetRect(corner, lines.size);
        if (!platform::GetVisibleRect(device).Contains(corner)) { // what is left of a number would tell another one
            note(*label, rect);
            continue;
        }
        const RECT wanted = MoveIntoView(rect);
        if (FindTouched(wanted, lines.height, taken) != taken.end()) {
            crowded.push_back({*label, lines, wanted});
            continue;
        }
        taken.push_back(FindRoom(wanted, lines.height));
        draw(*label, lines, wanted);
    }
    for (const auto& [label, lines, wanted] : crowded)
        draw(label, lines, FindFreePlace(wanted, lines.height, taken));
}

void DMGdiTextPainter::DrawFixedText(const DMFixedTextAnnotation& annotation) {
    const RECT& area = fixedTextArea;
    constexpr int anyWidth = std::numeric_limits<int>::max(); // they are laid out line by line
    const Lines lines = BreakIntoLines(GetFixedText(annotation), annotation, area, anyWidth);
    if (lines.texts.empty())
        return;
    const PointF position = annotation.GetRelativePosition();
    const int x = area.left + RoundHalfUp(position.x * static_cast<float>(area.Width()));
    const int y = area.top + RoundHalfUp(position.y * static_cast<float>(area.Height()));
    const int widthOnTheLeft[] = {0, lines.size.cx / 2, lines.size.cx}; // by the alignment
    const POINT corner{x - widthOnTheLeft[static_cast<int>(annotation.GetAlignment())], y};
    const RECT apart =
        MoveApart(MoveIntoView(GetRect(corner, lines.size)), lines.height, position.y < 0.5F, fixedTexts);
    fixedTexts.push_back(FindRoom(apart, lines.height));
    Draw(lines, annotation, apart);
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

RECT DMGdiTextPainter::FindFreePlace(const RECT& rect, int lineHeight, std::vector<QRect>& taken) const {
    constexpr std::size_t mostTries = 40; // where there is so little room, nobody can read them all
    const SIZE size{rect.Width(), rect.Height()};
    // By the distance, and what is lower first. Beside its neighbour a text is nearer than two lines away from it:
    // there it may be at another lesion.
    std::set<std::tuple<long, LONG, LONG>> tried, waiting;
    const auto add = [&](int x, int y) {
        const std::tuple place(long{x} * x / 16 + long{y} * y, -y, x);
        if (tried.size() < mostTries && tried.insert(place).second)
            waiting.insert(place);
    };
    add(0, 0);
    while (!waiting.empty()) {
        const auto [distance, up, right] = waiting.extract(waiting.begin()).value();
        const RECT place = GetRect({rect.left + right, rect.top - up}, size);
        if (place != MoveIntoView(place) && distance > 0)
            continue;
        const QRect room = FindRoom(place, lineHeight);
        const auto touched = FindTouched(place, lineHeight, taken);
        if (touched == taken.end()) {
            taken.push_back(room);
            return place;
        }
        add(right, touched->bottom() + 1 - room.top() - up);
        add(right, touched->top() - 1 - room.bottom() - up);
        add(touched->right() + 1 - room.left() + right, -up);
        add(touched->left() - 1 - room.right() + right, -up);
    }
    return rect;
}

DMGdiTextPainter::Lines DMGdiTextPainter::BreakIntoLines(const std::string& whole, const DMTextAnnotation& looks,
                                                         const RECT& picture, int widest) const {
    if (whole.empty())
        return {};
    constexpr std::size_t mostBytes = 10'000; // more would hide the picture, and megabytes take seconds each time
    const std::string text(platform::CutText(whole, mostBytes));
    const QFont font = MakeReadableFont(looks.GetLogFont(), picture, settings.screenScale);
    Lines lines{font, platform::BreakIntoLines(font, text, widest), platform::MeasureText(font, text).cy};
    lines.size.cy = lines.height * static_cast<int>(lines.texts.size());
    for (const std::string& line : lines.texts)
        lines.size.cx = std::max(lines.size.cx, platform::MeasureText(font, line).cx);
    return lines;
}

void DMGdiTextPainter::Draw(const Lines& lines, const DMTextAnnotation& looks, const RECT& rect) {
    POINT corner{rect.left, rect.top};
    for (const std::string& line : lines.texts) {
        DrawOutlinedText(device, line, {lines.font, settings.GetColor(looks), settings.GetOutline(looks)},
                         GetRect(corner, {lines.size.cx, lines.height}));
        corner.y += lines.height;
    }
}
