#include "PixelPipeline/Painters/DMGdiTextPainter.h"

#include "PixelPipeline/Painters/LabelPlaces.h"
#include "PixelPipeline/Painters/OutlinedText.h"
#include "PixelPipeline/Painters/ReadableFont.h"
#include "Platform/Drawing/Drawing.h"
#include "Platform/Drawing/Fonts.h"
#include "Platform/Texts/CutText.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/Annotations/Measurements/DMAngleMeasurementAnnotation.h"
#include "StudyDataModel/Annotations/Shapes/DMLineAnnotation.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <QPainter>

#include <algorithm>
#include <cstdint>
#include <limits>
#include <utility>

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

// Below the middle of its line, on the side where that does not run through the digits. What touches one makes another
// digit of it.
RECT GetHomeOfNumber(POINT middle, POINT start, POINT end, SIZE size) {
    const int gap = size.cy / 6 + 1;
    const bool isFalling = std::int64_t{end.x - start.x} * (end.y - start.y) > 0;
    return GetRect({isFalling ? middle.x - gap - size.cx : middle.x + gap, middle.y}, size);
}

// Of an angle, beside the end of a line of its own
RECT GetHomeAtLeft(POINT end, SIZE size) {
    const int gap = size.cy / 3 + 1;
    return GetRect({end.x - gap - size.cx, end.y - size.cy / 2}, size);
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

bool DMGdiTextPainter::IsAroundOthers(const DMAngleMeasurementAnnotation& angle, const std::vector<Label>& labels) {
    return std::ranges::any_of(labels, [&](const Label& other) {
        return other.angle && other.angle != &angle && angle.IsAround(*other.angle);
    });
}

void DMGdiTextPainter::DrawNumber(const DMTextAnnotation& number, const DMLineAnnotation& line) {
    labels.push_back({&number, &line});
}

void DMGdiTextPainter::DrawAngleBetweenLines(const DMAngleMeasurementAnnotation& angle) {
    labels.push_back({&angle.GetLabel(), angle.GetSpan(), &angle});
}

void DMGdiTextPainter::NoteLine(const DMLineAnnotation& line) {
    linesWithoutNumber.push_back(&line);
}

void DMGdiTextPainter::DrawTextAnnotation(const DMTextAnnotation& annotation) {
    labels.push_back({&annotation, nullptr});
}

void DMGdiTextPainter::DrawLabels() {
    struct Placed {
        const DMTextAnnotation* text;
        Lines lines;
        std::vector<POINT> points; // in view, where it may be joined to what it tells
        POINT corner;              // where it belongs
        RECT place;
        bool isShown;
        int rank; // what somebody has written at a point stays there, but a long text would hide all numbers
    };
    RECT visible = platform::GetVisibleRect(device);
    const int pixel = static_cast<int>(settings.state.GetZoomFactor()) + 1; // places are whole pixels of the image
    visible = {visible.left - pixel, visible.top - pixel, visible.right + pixel, visible.bottom + pixel};
    LabelPlaces places(GetView(), fixedTexts);
    std::vector<Placed> all, shown, crowded;
    const std::vector<Label> told = std::exchange(labels, {});
    for (const auto& [text, line, angle] : told) {
        Lines lines = BreakIntoLines(text->GetText(), *text, settings.imageRect, GetView().Width());
        if (lines.texts.empty())
            continue;
        POINT corner = settings.ImageToDevice(*text, text->GetPosition());
        RECT home = GetRect(corner, lines.size);
        std::vector<POINT> points{corner};
        if (angle && IsAroundOthers(*angle, told)) {
            points.clear();
            for (const POINT end : angle->GetAdjustmentPoints())
                points.push_back(settings.ImageToDevice(*angle, end));
            corner = std::ranges::min(points, {}, &POINT::x);
            home = GetHomeAtLeft(corner, lines.size);
        } else {
            const POINT start = line ? settings.ImageToDevice(*line, line->GetStart()) : corner;
            const POINT end = line ? settings.ImageToDevice(*line, line->GetEnd()) : corner;
            places.AddSubject(start, end);
            if (line) {
                points = {start, end, corner};
                home = GetHomeOfNumber(corner, start, end, lines.size);
            }
        }
        std::erase_if(points, [&](POINT point) { return !visible.Contains(point); });
        // What is left of a number would tell another one.
        const bool isInView = visible.Contains(corner);
        const int rank = line ? 1 : lines.texts.size() > 1 ? 2 : 0;
        all.push_back(
            {text, std::move(lines), std::move(points), corner, isInView ? MoveIntoView(home) : home, isInView, rank});
    }
    for (const auto* const line : std::exchange(linesWithoutNumber, {}))
        places.AddSubject(settings.ImageToDevice(*line, line->GetStart()),
                          settings.ImageToDevice(*line, line->GetEnd()));
    std::ranges::stable_sort(all, {}, &Placed::rank);
    const auto getHome = [](const Placed& label) { // with its point
        return FindDigits(label.place, label.lines.height) | QRect(label.corner.x, label.corner.y, 1, 1);
    };
    std::vector<QRect> homes; // of texts
    for (const Placed& label : all)
        if (label.rank == 0 && label.isShown)
            homes.push_back(getHome(label));
    // Names of vertebrae close to each other all stand beside their points, or none: else one would read as the next.
    const auto touchesOther = [&](const Placed& label) {
        constexpr std::size_t mostCompared = 200;
        const auto touches = [home = getHome(label)](const QRect& other) { return other.intersects(home); };
        return label.rank == 0 && homes.size() <= mostCompared && std::ranges::count_if(homes, touches) > 1;
    };
    for (Placed& label : all) {
        const bool isDragged = label.text->GetTextOffset() != POINT(); // it stays with the mouse
        const bool isAtHome =
            label.isShown &&
            (isDragged || (!touchesOther(label) && places.Take(label.place, label.lines.height, label.corner)));
        (isAtHome ? shown : crowded).push_back(std::move(label));
    }
    for (Placed& label : crowded) {
        if (const auto beside = places.TakeBeside(label.points, label.lines.size, label.lines.height)) {
            DrawJoint(beside->joint, *label.text);
            label.place = beside->text;
            label.isShown = true;
        }
        shown.push_back(std::move(label));
    }
    for (const Placed& label : shown) {
        if (label.isShown)
            Draw(label.lines, *label.text, label.place);
        if (settings.textPlaces)
            (*settings.textPlaces)[label.text] = settings.DeviceToImage(label.place);
    }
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

void DMGdiTextPainter::DrawJoint(const QLine& joint, const DMTextAnnotation& looks) {
    DrawWithOutline(
        device, settings.GetColor(looks), settings.GetOutline(looks),
        [&] {
            QPen dotted = device.pen();
            dotted.setDashPattern({2, 2});
            dotted.setCapStyle(Qt::FlatCap);
            device.setPen(dotted);
            device.drawLine(joint);
        },
        settings.GetPenWidth(looks));
}

void DMGdiTextPainter::Draw(const Lines& lines, const DMTextAnnotation& looks, const RECT& rect) {
    POINT corner{rect.left, rect.top};
    for (const std::string& line : lines.texts) {
        DrawOutlinedText(device, line, {lines.font, settings.GetColor(looks), settings.GetOutline(looks)},
                         GetRect(corner, {lines.size.cx, lines.height}));
        corner.y += lines.height;
    }
}
