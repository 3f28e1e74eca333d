#include "PixelPipeline/Painters/PaintSettings.h"

#include "LumedraInfrastructure/Values/Conversions.h"
#include "Platform/Drawing/Drawing.h"
#include "StudyDataModel/Annotations/DMAnnotation.h"
#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include <algorithm>
#include <cmath>

POINT PaintSettings::ImageToDevice(const DMAnnotation& annotation, const DMVector2d& point) const {
    const DMVector2d place = point + DMVector2d(annotation.GetTextOffset());
    const PointF shown = state.GetTransformationWithoutAspectRatio().ImageToDisplay(
        {static_cast<float>(place.x), static_cast<float>(place.y)});
    constexpr float farAway = 1e8F; // damaged annotations lie anywhere
    return PointFToPoint({std::clamp(shown.x + static_cast<float>(offset.x), -farAway, farAway),
                          std::clamp(shown.y + static_cast<float>(offset.y), -farAway, farAway)});
}

RECT PaintSettings::DeviceToImage(const RECT& rect) const {
    const RECT shown{rect.left - offset.x, rect.top - offset.y, rect.right - offset.x, rect.bottom - offset.y};
    return RectFToRect(state.GetTransformationWithoutAspectRatio().DisplayToImageRect(RectToRectF(shown)));
}

COLORREF PaintSettings::GetColor(const DMAnnotation& annotation) const {
    return ToShownColor(ChooseColor(annotation));
}

COLORREF PaintSettings::GetOutlineColor(const DMAnnotation& annotation) const {
    return ToShownColor(DMAnnotation::GetOutlineColor(ChooseColor(annotation)));
}

Outline PaintSettings::GetOutline(const DMAnnotation& annotation) const {
    const bool isOutlined =
        outlineMode == OutlineMode::AsAnnotated ? annotation.IsOutlined() : outlineMode == OutlineMode::All;
    return {isOutlined ? std::optional(GetOutlineColor(annotation)) : std::nullopt, Scale(1)};
}

int PaintSettings::GetPenWidth(const DMAnnotation& annotation) const {
    return Scale(std::max(static_cast<int>(overrideLineThickness.value_or(annotation.GetLineThickness())), 1));
}

int PaintSettings::Scale(int pixels) const {
    return static_cast<int>(std::lround(pixels * screenScale));
}

COLORREF PaintSettings::ChooseColor(const DMAnnotation& annotation) const {
    return annotation.IsSelected() ? annotation.GetSelectedColor() : overrideColor.value_or(annotation.GetColor());
}

COLORREF PaintSettings::ToShownColor(COLORREF color) const {
    if (monochrome)
        return 0;
    return state.GetOutputFlag() ? platform::ToGray(color) : color;
}
