#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Annotations/DMPositionOverlay.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr float leastZoom = 0.01F, greatestZoom = 32;

SizeF ToSizeF(SIZE size) {
    return {static_cast<float>(size.cx), static_cast<float>(size.cy)};
}

// Between both edges of what lies from start to start + length, as far as the viewport shows it.
float FindMiddle(float start, float length, float viewPort) {
    const float first = std::max(start, 0.0F), end = std::min(start + length, viewPort);
    return first < end ? (first + end) / 2 : start + length / 2;
}

RECT MapToOverlay(const DMFrame& frame, const RECT& area) {
    return frame.GetTransformation().ImageToDisplayIntRect(area);
}

} // namespace

void DMViewPortPresentationState::DeleteOverlay(OverlayType type) {
    if (GetOverlay(type))
        SetOverlay(type, nullptr);
}

void DMViewPortPresentationState::CheckZoomFactor(float zoom) {
    if (!(zoom >= leastZoom && zoom <= greatestZoom))
        throw DMException(DMBasicErrorCode::OUT_OF_RANGE, "Invalid zoomfactor: " + FormatNumber(zoom, 4) + ".\n");
}

bool DMViewPortPresentationState::IsZoomFactorValid() const {
    try {
        CheckZoomFactor(GetZoomFactor());
        return true;
    } catch (const DMException& exception) {
        LogTrace(LogLevel::Error, exception.GetDescription());
        return false;
    }
}

void DMViewPortPresentationState::SetZoomFactor(float zoom) {
    try {
        CheckZoomFactor(zoom);
        GetTransformation().SetZoomFactor(zoom);
    } catch (const DMException& exception) {
        LogTrace(LogLevel::Error, exception.GetDescription());
    }
}

bool DMViewPortPresentationState::IsImageAlignmentValid() {
    if (mImageAlignment >= ImageAlignment::Centered && mImageAlignment <= ImageAlignment::Right)
        return true;
    mImageAlignment = ImageAlignment::Centered;
    return false;
}

std::string DMViewPortPresentationState::GetImageAlignmentName(ImageAlignment alignment) {
    switch (alignment) {
    case ImageAlignment::Centered:
        return platform::LoadString(text::AlignmentCentered);
    case ImageAlignment::Top:
        return platform::LoadString(text::AlignmentTop);
    case ImageAlignment::Bottom:
        return platform::LoadString(text::AlignmentBottom);
    case ImageAlignment::Left:
        return platform::LoadString(text::AlignmentLeft);
    case ImageAlignment::Right:
        return platform::LoadString(text::AlignmentRight);
    }
    return {};
}

// What is in the middle stays there, unless the image has its place.
void DMViewPortPresentationState::SetViewPortSize(SIZE size) {
    const SIZE former = std::exchange(mViewPortSize, size);
    if (size.cx <= 0 || size.cy <= 0)
        return;
    if (former == SIZE())
        AlignImage();
    else
        GetTransformation().Translate(static_cast<float>(size.cx - former.cx) / 2,
                                      static_cast<float>(size.cy - former.cy) / 2);
    PutInPlace();
}

void DMViewPortPresentationState::PutInPlace() {
    if (IsFitToWindow())
        Fit();
    else if (IsAligned())
        MoveToEdge();
}

void DMViewPortPresentationState::Fit() {
    SetFitToWindow(true);
    GetTransformation().SetZoomFactor(std::clamp(std::min(FindFittingZoom(), mGreatestFit), leastZoom, greatestZoom));
    AlignImage();
}

float DMViewPortPresentationState::FindFittingZoom(SIZE viewPort) const {
    DMTransformation unzoomed = GetTransformation();
    unzoomed.SetZoomFactor(1);
    const SizeF size = ToSizeF(mImageSize), view = ToSizeF(viewPort);
    const RectF image = unzoomed.ImageToDisplayRect({0, 0, size.width, size.height});
    return std::min(view.width / std::max(image.width, 1.0F), view.height / std::max(image.height, 1.0F));
}

bool DMViewPortPresentationState::LimitFit(float zoom) {
    if (std::exchange(mGreatestFit, zoom) == zoom || !IsFitToWindow())
        return false;
    Fit();
    return true;
}

float DMViewPortPresentationState::GetLimitOfFit(SIZE viewPort) const {
    return IsFitToWindow() ? mGreatestFit / FindFittingZoom(viewPort) : std::numeric_limits<float>::infinity();
}

void DMViewPortPresentationState::AlignImage() {
    GetTransformation().Align(ToSizeF(mImageSize), ToSizeF(mViewPortSize), 0.5F, 0.5F);
    MoveToEdge();
    SetAligned(IsImageAtItsEdge());
}

void DMViewPortPresentationState::MoveToEdge() {
    const SizeF image = ToSizeF(mImageSize), view = ToSizeF(mViewPortSize);
    switch (GetImageAlignment()) {
    case ImageAlignment::Top:
        return GetTransformation().AlignVertically(image, view, 0);
    case ImageAlignment::Bottom:
        return GetTransformation().AlignVertically(image, view, 1);
    case ImageAlignment::Left:
        return GetTransformation().AlignHorizontally(image, view, 0);
    case ImageAlignment::Right:
        return GetTransformation().AlignHorizontally(image, view, 1);
    case ImageAlignment::Centered:
        return;
    }
}

// An image at its edge stays there: a small breast covers less than half of its image.
void DMViewPortPresentationState::SetZoom(float zoom) {
    const SizeF view = ToSizeF(mViewPortSize);
    const bool wasAligned = IsAligned();
    ZoomTo(zoom, {view.width / 2, view.height / 2});
    if (wasAligned) {
        MoveToEdge();
        SetAligned(true);
    }
}

void DMViewPortPresentationState::ZoomAbout(float factor, PointF point) {
    ZoomTo(GetZoomFactor() * factor, point);
}

void DMViewPortPresentationState::ZoomTo(float zoom, PointF point) {
    GetTransformation().SetScaleAbout(std::clamp(zoom, leastZoom, greatestZoom), point, point);
    SetFitToWindow(false);
    SetAligned(IsImageAtItsEdge());
}

void DMViewPortPresentationState::PanBy(float dx, float dy) {
    GetTransformation().Translate(dx, dy);
    SetFitToWindow(false);
    SetAligned(IsImageAtItsEdge());
}

void DMViewPortPresentationState::Turn(float angle, PointF pixel) {
    GetTransformation().RotateAbout(angle, GetTransformation().ImageToDisplay(pixel));
    PutInPlace();
}

void DMViewPortPresentationState::Mirror(PointF pixel) {
    GetTransformation().MirrorAbout(GetTransformation().ImageToDisplay(pixel).x);
    PutInPlace();
}

RectF DMViewPortPresentationState::GetShownImage() const {
    const SizeF size = ToSizeF(mImageSize);
    return GetTransformation().ImageToDisplayRect({0, 0, size.width, size.height});
}

PointF DMViewPortPresentationState::GetMiddleOfPicture() const {
    const RectF image = GetShownImage();
    const SizeF view = ToSizeF(mViewPortSize);
    return GetTransformation().DisplayToImage(
        {FindMiddle(image.x, image.width, view.width), FindMiddle(image.y, image.height, view.height)});
}

bool DMViewPortPresentationState::IsImageAtItsEdge() const {
    constexpr float tolerance = 5;
    const RectF image = GetShownImage();
    const SizeF view = ToSizeF(mViewPortSize);
    switch (GetImageAlignment()) {
    case ImageAlignment::Top:
        return std::abs(image.y) < tolerance;
    case ImageAlignment::Bottom:
        return std::abs(view.height - image.y - image.height) < tolerance;
    case ImageAlignment::Left:
        return std::abs(image.x) < tolerance;
    case ImageAlignment::Right:
        return std::abs(view.width - image.x - image.width) < tolerance;
    default:
        return false;
    }
}

void DMViewPortPresentationState::SetDicomOverlayConfiguration(DMDicomOverlayConfiguration* configuration) {
    mpDicomOverlayConfiguration = configuration;
}

DMPositionOverlay* DMViewPortPresentationState::UpdatePositionOverlay(const DMFrame& frame, const RECT& area) {
    auto* overlay = GetOverlay(OverlayType::Position);
    if (!overlay) {
        SetOverlay(OverlayType::Position, CreatePositionOverlay(frame, area));
        return static_cast<DMPositionOverlay*>(GetOverlay(OverlayType::Position));
    }
    auto* positionOverlay = dynamic_cast<DMPositionOverlay*>(overlay);
    if (!positionOverlay)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          "Unable to dyncamically cast the position overlay pointer.\n");
    positionOverlay->Update(frame, MapToOverlay(frame, area), DMImageTransformation(this));
    return positionOverlay;
}

std::unique_ptr<DMPositionOverlay> DMViewPortPresentationState::CreatePositionOverlay(const DMFrame& frame,
                                                                                      const RECT& area) const {
    return std::make_unique<DMPositionOverlay>(frame, MapToOverlay(frame, area), DMImageTransformation(this));
}
