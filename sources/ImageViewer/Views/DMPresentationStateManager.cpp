#include "ImageViewer/Views/DMPresentationStateManager.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Values/Conversions.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/Annotations/DMOverlay.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float leastZoom = 0.01F, greatestZoom = 32;

SizeF ToSizeF(SIZE size) {
    return {static_cast<float>(size.cx), static_cast<float>(size.cy)};
}

// Whole pixels, also those that are seen in part
RECT RoundOutwards(const RectF& rect) {
    const auto down = [](float edge) { return static_cast<LONG>(std::floor(edge)); };
    const auto up = [](float edge) { return static_cast<LONG>(std::ceil(edge)); };
    return {down(rect.x), down(rect.y), up(rect.x + rect.width), up(rect.y + rect.height)};
}

// Between both edges of what lies from start to start + length, as far as the viewport shows it.
float FindMiddle(float start, float length, float viewPort) {
    const float first = std::max(start, 0.0F), end = std::min(start + length, viewPort);
    return first < end ? (first + end) / 2 : start + length / 2;
}

// The picture without the lines at its top and bottom that have a text in the middle.
RectF LeaveOutTextsInTheMiddle(const RectF& picture, const DMOverlay& texts) {
    constexpr float edge = 0.1F, pictureHeight = 400, spacing = 1.25F; // the height is that for which fonts are given
    float top = 0, bottom = 1;
    for (const auto& annotation : texts.GetAnnotationList()) {
        const auto& text = dynamic_cast<const DMFixedTextAnnotation&>(*annotation);
        const float line = text.GetRelativePosition().y;
        if (text.GetAlignment() != TextAlignment::Centered)
            continue;
        if (line < edge)
            top = std::max(top, line - spacing * static_cast<float>(text.GetLogFont().lfHeight) / pictureHeight);
        else if (line > 1 - edge)
            bottom = std::min(bottom, line);
    }
    return {picture.x, picture.y + top * picture.height, picture.width, (bottom - top) * picture.height};
}

} // namespace

void DMPresentationStateManager::Assign(const DMViewPortPresentationState& state) {
    const SIZE size = GetViewPortSize();
    const bool outputFlag = GetOutputFlag();
    const float aspectRatio = GetTransformation().GetAspectRatio();
    DMViewPortPresentationState::operator=(state);
    DMViewPortPresentationState::SetViewPortSize(size);
    SetOutputFlag(outputFlag);
    GetTransformation().SetAspectRatio(aspectRatio);
    viewPort = state;
    startsAnew = true;
}

void DMPresentationStateManager::Restore(const DMViewPortPresentationState& state) {
    const DMViewPortPresentationState assigned = viewPort;
    Assign(state);
    viewPort = assigned;
    restored = state;
}

// What may fail comes first, so that the former frame stays whole.
void DMPresentationStateManager::SetFrame(const DMFrame& newFrame) {
    if (!newFrame.IsValid())
        throw DMException(DMBasicErrorCode::ARGUMENT_INVALID, "Invalid frame.\n");
    const DMTransformation stretched = newFrame.GetTransformation(); // throws for an impossible aspect ratio
    auto newMediator = std::make_unique<DMPipelineMediator>(newFrame);
    const bool isScrolled = IsScrolledTo(newFrame);
    const bool followsImages = isScrolled && ShowsWindowOfImage();

    frame = newFrame;
    awaitedImage = nullptr;
    SetMediator(std::move(newMediator));
    startsAnew = false;
    DeleteOverlay(OverlayType::Position);
    if (!isScrolled) {
        GetTransformation().SetAspectRatio(stretched.GetAspectRatio());
        const auto* const own = frame.GetOwnPresentationState();
        const bool isRestored = restored && frame.IsStackModality();
        ApplyPresentationState(own ? *own : isRestored ? *restored : viewPort, *this);
    }
    restored.reset();
    TakeOrientationOfImage();
    if (followsImages || GetWindowLevel().GetWidth() == DMWindowLevel::NoWindow)
        SetWindowLevel(GetWindowOfImage());
    ValidateWindowLevel();
}

void DMPresentationStateManager::ReleaseFrame() {
    frame = DMFrame();
    RenewMediator();
    DetachOverlays();
}

bool DMPresentationStateManager::IsScrolledTo(const DMFrame& newFrame) const {
    return !startsAnew && frame.IsValid() && frame.IsStackModality() && newFrame.IsStackModality() &&
           frame.GetImageSize() == newFrame.GetImageSize() &&
           frame.GetPixelAspectRatio() == newFrame.GetPixelAspectRatio();
}

void DMPresentationStateManager::TakeOrientationOfImage() {
    const bool isStored = !frame.GetAttributeValue(tag::Transforms).value_or("").empty();
    const DMImageTransformation orientation = frame.GetImageTransformation();
    if (!isStored || orientation == DMImageTransformation(this))
        return;
    const PointF middle = GetMiddleOfPicture();
    GetTransformation().SetMirror(orientation.IsFlipped(), middle.x);
    GetTransformation().SetRotationAngle(static_cast<float>(orientation.GetAngle()), middle);
    PutInPlace();
}

bool DMPresentationStateManager::ShowsWindowOfImage() const {
    return frame.IsValid() && viewPort.GetWindowLevel().GetWidth() == DMWindowLevel::NoWindow &&
           GetWindowLevel() == (awaitedImage ? preliminaryWindow : frame.GetImagePresentationState()->GetWindowLevel());
}

DMWindowLevel DMPresentationStateManager::GetWindowOfImage() {
    DMPresentationState& image = *frame.GetImagePresentationState();
    if (image.GetWindowLevel().GetWidth() != DMWindowLevel::NoStoredWindow)
        return image.GetWindowLevel();
    const DMWindowLevel window = mediator->ComputeDefaultWindow(frame).value();
    const DMImage* const middle = frame.GetImage()->GetStackFromMiddle().front();
    awaitedImage = middle->IsLoaded() ? nullptr : middle;
    if (awaitedImage)
        preliminaryWindow = window;
    else
        image.SetWindowLevel(window);
    return window;
}

bool DMPresentationStateManager::ValidateWindowLevel() {
    const DMWindowLevel window = GetWindowLevel();
    if (window.IsValid())
        return true;
    if (!frame.GetImage())
        throw DMException(DMBasicErrorCode::POINTER_INVALID, "Image-frame without parent image.\n");
    LogTrace(LogLevel::Error,
             frame.GetImage()->Describe() +
                 "\n Image has invalid Window Level: Window Level Center = " + FormatNumber(window.GetCenter()) +
                 ", Window Level Width = " + FormatNumber(window.GetWidth()) + ".\n ");
    SetWindowLevel(mediator->ComputeDefaultWindow(frame).value());
    frame.GetImagePresentationState()->SetWindowLevel(GetWindowLevel());
    return false;
}

void DMPresentationStateManager::RenewMediator() {
    SetMediator(std::make_unique<DMPipelineMediator>(frame));
}

void DMPresentationStateManager::SetMediator(std::unique_ptr<DMPipelineMediator> newMediator) {
    mediator = std::move(newMediator);
    ++mediatorNumber;
}

// What is in the middle stays there, unless the image has its place.
void DMPresentationStateManager::SetViewPortSize(SIZE size) {
    const SIZE former = GetViewPortSize();
    DMViewPortPresentationState::SetViewPortSize(size);
    if (size.cx <= 0 || size.cy <= 0)
        return;
    if (former == SIZE())
        AlignImage();
    else
        GetTransformation().Translate(static_cast<float>(size.cx - former.cx) / 2,
                                      static_cast<float>(size.cy - former.cy) / 2);
    PutInPlace();
}

void DMPresentationStateManager::PutInPlace() {
    if (IsFitToWindow())
        Fit();
    else if (IsAligned())
        MoveToEdge();
}

void DMPresentationStateManager::Fit() {
    SetFitToWindow(true);
    GetTransformation().SetZoomFactor(1);
    const RectF image = GetShownImage();
    const SizeF view = ToSizeF(GetViewPortSize());
    const float zoom = std::min(view.width / std::max(image.width, 1.0F), view.height / std::max(image.height, 1.0F));
    GetTransformation().SetZoomFactor(std::clamp(zoom, leastZoom, greatestZoom));
    AlignImage();
}

void DMPresentationStateManager::AlignImage() {
    GetTransformation().Align(ToSizeF(frame.GetImageSize()), ToSizeF(GetViewPortSize()), 0.5F, 0.5F);
    MoveToEdge();
    SetAligned(IsImageAtItsEdge());
}

void DMPresentationStateManager::MoveToEdge() {
    const SizeF image = ToSizeF(frame.GetImageSize()), view = ToSizeF(GetViewPortSize());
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

void DMPresentationStateManager::SetZoom(float zoom) {
    const SizeF view = ToSizeF(GetViewPortSize());
    ZoomTo(zoom, {view.width / 2, view.height / 2});
}

void DMPresentationStateManager::ZoomAbout(float factor, PointF point) {
    ZoomTo(GetZoomFactor() * factor, point);
}

void DMPresentationStateManager::ZoomTo(float zoom, PointF point) {
    GetTransformation().SetScaleAbout(std::clamp(zoom, leastZoom, greatestZoom), point, point);
    SetFitToWindow(false);
    SetAligned(IsImageAtItsEdge());
}

void DMPresentationStateManager::PanBy(float dx, float dy) {
    GetTransformation().Translate(dx, dy);
    SetFitToWindow(false);
    SetAligned(IsImageAtItsEdge());
}

void DMPresentationStateManager::Turn(float angle) {
    GetTransformation().RotateAbout(angle, GetMiddleOfPicture());
    PutInPlace();
}

void DMPresentationStateManager::Mirror() {
    GetTransformation().MirrorAbout(GetMiddleOfPicture().x);
    PutInPlace();
}

RectF DMPresentationStateManager::GetShownImage() const {
    const SizeF size = ToSizeF(frame.GetImageSize());
    return GetTransformation().ImageToDisplayRect({0, 0, size.width, size.height});
}

PointF DMPresentationStateManager::GetMiddleOfPicture() const {
    const RectF image = GetShownImage();
    const SizeF view = ToSizeF(GetViewPortSize());
    return {FindMiddle(image.x, image.width, view.width), FindMiddle(image.y, image.height, view.height)};
}

bool DMPresentationStateManager::IsImageAtItsEdge() const {
    constexpr float tolerance = 5;
    const RectF image = GetShownImage();
    const SizeF view = ToSizeF(GetViewPortSize());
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

void DMPresentationStateManager::UpdateDisplayedImageArea() {
    if (!frame.IsValid())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "The frame has no image loaded.\n");
    const SIZE image = frame.GetImageSize(), view = GetViewPortSize();
    const RectF seen = GetTransformation().DisplayToImageRect(RectToRectF({0, 0, view.cx, view.cy}));
    const RECT area = ClipRect({0, 0, image.cx, image.cy}, RoundOutwards(seen));
    SetDisplayedImageArea(area.IsEmpty() ? RECT() : area);
    PlacePositionLetters();
}

void DMPresentationStateManager::PlacePositionLetters() {
    if (!IsOverlayShown(OverlayType::Position))
        return;
    RECT area = GetDisplayedImageArea();
    const DMOverlay* const texts = GetOverlay(OverlayType::Dicom);
    if (texts && IsOverlayShown(OverlayType::Dicom) && !area.IsEmpty()) {
        const RectF picture = GetTransformation().ImageToDisplayRect(RectToRectF(area));
        const RectF free = LeaveOutTextsInTheMiddle(picture, *texts);
        area = ClipRect(area, RoundOutwards(GetTransformation().DisplayToImageRect(free)));
    }
    UpdatePositionOverlay(frame, area);
}

POINT DMPresentationStateManager::ToOverlayPoint(POINT point) const {
    return GetTransformationWithoutAspectRatio().DisplayToImagePoint(point);
}

POINT DMPresentationStateManager::ToImagePoint(POINT point) const {
    constexpr float middle = 0.5F; // of the pixel at the point
    const PointF found = GetTransformation().DisplayToImage(
        {static_cast<float>(point.x) + middle, static_cast<float>(point.y) + middle});
    return {static_cast<LONG>(std::floor(found.x)), static_cast<LONG>(std::floor(found.y))};
}

std::optional<POINT> DMPresentationStateManager::FindPixel(POINT point) const {
    const POINT pixel = ToImagePoint(point);
    const SIZE size = frame.GetImageSize();
    const bool isInside = pixel.x >= 0 && pixel.y >= 0 && pixel.x < size.cx && pixel.y < size.cy;
    return isInside ? std::optional(pixel) : std::nullopt;
}

void ApplyPresentationState(const DMViewPortPresentationState& state, DMPresentationStateManager& manager) {
    Look look = state.GetLook();
    look.shownOverlays = manager.GetLook().shownOverlays;
    look.transformation.SetAspectRatio(manager.GetTransformation().GetAspectRatio());
    manager.SetLook(look);
    manager.SetFitToWindow(state.IsFitToWindow());
    manager.SetImageAlignment(state.GetImageAlignment());
    manager.SetAligned(state.IsAligned());

    const SIZE size = manager.GetViewPortSize(); // which may have changed since
    manager.DMViewPortPresentationState::SetViewPortSize(state.GetViewPortSize());
    manager.SetViewPortSize(size);
}
