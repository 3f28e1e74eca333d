#include "ImageViewer/Views/DMPresentationStateManager.h"

#include "DicomDataModel/DataSets/DicomTags.h"
#include "ImageViewer/Views/MammogramOrientation.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Values/Conversions.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "StudyDataModel/Annotations/DMFixedTextAnnotation.h"
#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Images/DMImageTransformation.h"

#include <algorithm>
#include <cmath>

namespace {

// Whole pixels, also those that are seen in part
RECT RoundOutwards(const RectF& rect) {
    const auto down = [](float edge) { return static_cast<LONG>(std::floor(edge)); };
    const auto up = [](float edge) { return static_cast<LONG>(std::ceil(edge)); };
    return {down(rect.x), down(rect.y), up(rect.x + rect.width), up(rect.y + rect.height)};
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
    const SIZE viewPortSize = mViewPortSize, imageSize = mImageSize;
    const bool outputFlag = GetOutputFlag();
    const float greatestFit = mGreatestFit;
    const float aspectRatio = GetTransformation().GetAspectRatio();
    DMViewPortPresentationState::operator=(state);
    mViewPortSize = viewPortSize;
    mImageSize = imageSize;
    mGreatestFit = greatestFit;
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
    mImageSize = frame.GetImageSize();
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
    if (const auto own = FindOrientationOfImage())
        TakeOrientation(*own);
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
    if (startsAnew || !frame.IsValid())
        return false;
    const bool isInStack = frame.IsStackModality() && newFrame.IsStackModality();
    const bool isInMovie = frame.GetImage() == newFrame.GetImage() && frame != newFrame; // also of a breast
    return (isInStack || isInMovie) && frame.GetImageSize() == newFrame.GetImageSize() &&
           frame.GetPixelAspectRatio() == newFrame.GetPixelAspectRatio();
}

void DMPresentationStateManager::FollowTurnedImage() {
    TakeOrientation(FindOrientationOfImage().value_or(DMImageTransformation(&viewPort)));
}

std::optional<DMImageTransformation> DMPresentationStateManager::FindOrientationOfImage() const {
    if (!frame.GetAttributeValue(tag::Transforms).value_or("").empty())
        return frame.GetImageTransformation();
    const DMImageTransformation usual = GetUsualMammogramOrientation(frame);
    return usual == DMImageTransformation() ? std::nullopt : std::optional(usual);
}

void DMPresentationStateManager::TakeOrientation(const DMImageTransformation& orientation) {
    if (orientation == DMImageTransformation(this))
        return;
    const PointF middle = GetTransformation().ImageToDisplay(GetMiddleOfPicture());
    GetTransformation().SetMirror(orientation.IsFlipped(), middle.x);
    GetTransformation().SetRotationAngle(static_cast<float>(orientation.GetAngle()), middle);
    PutInPlace();
}

bool DMPresentationStateManager::ShowsWindowOfImage() const {
    return frame.IsValid() && viewPort.GetWindowLevel().GetWidth() == DMWindowLevel::NoWindow &&
           GetWindowLevel() == (awaitedImage ? preliminaryWindow : frame.GetWindowLevel());
}

DMWindowLevel DMPresentationStateManager::GetWindowOfImage() {
    if (const auto stored = frame.GetWindowLevel(); stored.GetWidth() != DMWindowLevel::NoStoredWindow)
        return stored;
    const DMWindowLevel window = mediator->ComputeDefaultWindow(frame).value();
    const DMImage* const middle = frame.GetImage()->GetStackFromMiddle().front();
    awaitedImage = middle->IsLoaded() ? nullptr : middle;
    if (awaitedImage)
        preliminaryWindow = window;
    else
        frame.GetImagePresentationState()->SetWindowLevel(window);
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
    manager.mViewPortSize = state.GetViewPortSize();
    manager.SetViewPortSize(size);
}
