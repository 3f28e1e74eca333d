#include "StudyDataModel/Annotations/DMAnnotation.h"

#include "LumedraInfrastructure/Errors/DMException.h"
#include "StudyDataModel/Looks/DMFrameViewSetting.h"

#include <cmath>
#include <cstdlib>

namespace {

// The area around an adjustment point that answers to the mouse.
SIZE adjustmentPointSize{40, 40};

void CheckIndex(int index, std::size_t count) {
    if (index < 0 || index >= static_cast<int>(count))
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Invalid index.\n");
}

} // namespace

bool AnnotationKind::Contains(AnnotationType type) const {
    if (type == AnnotationType::Unsupported) // nobody sees it here
        return false;
    const bool plain = type < AnnotationType::PlainEnd;
    if (value == Plain().value)
        return plain;
    if (value == Measurements().value)
        return !plain;
    return value == static_cast<int>(type);
}

DMAnnotation::DMAnnotation(AnnotationType annotationType, bool isSelectable)
    : type(annotationType),
      color(DMFrameViewSetting::GetCurrent().annotationColor),
      selectedColor(DMFrameViewSetting::GetCurrent().selectedColor),
      lineThickness(DMFrameViewSetting::GetCurrent().lineThickness),
      selectable(isSelectable),
      outlined(DMFrameViewSetting::GetCurrent().overlayOutlining) {}

DMAnnotation* DMAnnotation::HitTestAnnotation(POINT point, int tolerance, const TextPlaces& texts) {
    return HitTest(point, tolerance) || HitTestTexts(point, tolerance, texts) ? this : nullptr;
}

COLORREF DMAnnotation::SetColor(COLORREF value) {
    const COLORREF previous = std::exchange(color, value);
    Recalculate();
    return previous;
}

void DMAnnotation::SetLineThickness(double value) {
    lineThickness = value;
    Recalculate();
}

void DMAnnotation::SetSelected(bool value) {
    selected = value;
    Recalculate();
}

void DMAnnotation::SetSelectable(bool value) {
    selectable = value;
    Recalculate();
}

void DMAnnotation::SetOutlined(bool value) {
    outlined = value;
    Recalculate();
}

void DMAnnotation::SetTextOffset(POINT offset) {
    textOffset = offset;
    Recalculate();
}

void DMAnnotation::ResetTextOffset() {
    textOffset = {};
    Recalculate();
}

COLORREF DMAnnotation::GetOutlineColor(COLORREF inside) {
    constexpr COLORREF black = 0;
    constexpr COLORREF lightGrey = 0xC8C8C8;
    const auto red = static_cast<float>(inside & 0xff);
    const auto green = static_cast<float>(inside >> 8 & 0xff);
    const auto blue = static_cast<float>(inside >> 16 & 0xff);
    const float brightness = 1.1F * blue + 1.9F * green + 1.5F * red;
    return brightness > 350 ? black : lightGrey;
}

void DMAnnotation::CopyLooksTo(DMAnnotation& other) const {
    other.color = GetShownColor();
    other.selectedColor = selectedColor;
    other.lineThickness = lineThickness;
    other.outlined = outlined;
    other.selected = selected;
    other.selectable = selectable;
    other.Recalculate();
}

void DMAnnotation::CopyAttributesTo(DMAnnotation& other) const {
    other.textOffset = textOffset;
    CopyLooksTo(other);
}

POINT DMAnnotation::GetAdjustmentPoint(int index) const {
    CheckIndex(index, adjustmentPoints.size());
    return adjustmentPoints[static_cast<std::size_t>(index)];
}

void DMAnnotation::SetAdjustmentPoint(int index, POINT point) {
    CheckIndex(index, adjustmentPoints.size());
    adjustmentPoints[static_cast<std::size_t>(index)] = point;
}

void DMAnnotation::Move(int dx, int dy) {
    for (POINT& point : adjustmentPoints)
        point = {point.x + dx, point.y + dy};
    Reshape();
}

void DMAnnotation::PlaceAdjustmentPoint(int index, POINT position) {
    if (adjustmentPoints.empty())
        return;
    SetAdjustmentPoint(index, position);
    Reshape();
}

void DMAnnotation::SetAdjustmentPointSize(SIZE image, float zoom) {
    constexpr float widest = 20; // pixels of the screen
    const int limit = std::max(1, static_cast<int>(std::lround(widest / zoom)));
    adjustmentPointSize = {std::min(image.cx / 50, limit), std::min(image.cy / 50, limit)};
}

std::function<void()> DMAnnotation::KeepShape() {
    return [this, points = adjustmentPoints] {
        adjustmentPoints = points;
        Reshape();
    };
}

std::optional<int> DMAnnotation::FindAdjustmentPointAt(POINT point) const {
    const SIZE size = adjustmentPointSize;
    for (std::size_t index = 0; index < adjustmentPoints.size(); ++index) {
        const LONG left = adjustmentPoints[index].x - size.cx / 2;
        const LONG top = adjustmentPoints[index].y - size.cy / 2;
        if (RECT{left, top, left + size.cx, top + size.cy}.Contains(point))
            return static_cast<int>(index);
    }
    return std::nullopt;
}

bool DMAnnotation::GrabAdjustmentPoint(POINT point) {
    if (!adjustable)
        return false;
    currentAdjustmentPoint = FindAdjustmentPointAt(point).value_or(-1);
    return currentAdjustmentPoint >= 0;
}

bool DMAnnotation::IsOnAdjustmentPoint(POINT point) const {
    return adjustable && FindAdjustmentPointAt(point);
}

bool DMAnnotation::UpdateCurrentAdjustmentPoint(POINT point) {
    const int previous = std::exchange(currentAdjustmentPoint, FindAdjustmentPointAt(point).value_or(-1));
    return currentAdjustmentPoint >= 0 && currentAdjustmentPoint != previous;
}

double DMAnnotation::Distance(POINT a, POINT b) {
    return std::hypot(static_cast<double>(a.x) - b.x, static_cast<double>(a.y) - b.y);
}

POINT DMAnnotation::Midpoint(POINT a, POINT b) {
    return {(a.x + b.x) / 2, (a.y + b.y) / 2};
}

bool DMAnnotation::IsNearPoint(POINT a, POINT b, int tolerance) {
    return std::abs(a.x - b.x) <= tolerance && std::abs(a.y - b.y) <= tolerance;
}

bool DMAnnotation::IsNearSegment(POINT start, POINT end, POINT point, int tolerance) {
    const double length = Distance(start, end);
    const double dx = end.x - start.x;
    const double dy = end.y - start.y;
    const double ex = point.x - start.x;
    const double ey = point.y - start.y;
    // A point on the line's extension is near only while it is near an end.
    const double detour = Distance(start, point) + Distance(point, end) - length;
    const double fromLine = length == 0 ? std::abs(ex) : std::abs(dx * ey - dy * ex) / length;
    return fromLine < tolerance && detour < tolerance;
}

RECT DMAnnotation::Normalize(const RECT& rect) {
    const auto [left, right] = std::minmax(rect.left, rect.right);
    const auto [top, bottom] = std::minmax(rect.top, rect.bottom);
    return {left, top, right, bottom};
}

RECT DMAnnotation::Inflate(const RECT& rect, int width) {
    return {rect.left - width, rect.top - width, rect.right + width, rect.bottom + width};
}

RECT DMAnnotation::Unite(const RECT& one, const RECT& other) {
    if (one == RECT{})
        return other;
    if (other == RECT{})
        return one;
    return {std::min(one.left, other.left), std::min(one.top, other.top), std::max(one.right, other.right),
            std::max(one.bottom, other.bottom)};
}
