#include "StudyDataModel/DMPresentationState.h"

#include "LumedraInfrastructure/Log.h"

namespace {

using ShownOverlays = DMPresentationState::ShownOverlays;

// By the number of the type.
constexpr bool ShownOverlays::*shownFlags[] = {&ShownOverlays::modality, &ShownOverlays::shutters,
                                               &ShownOverlays::annotations, &ShownOverlays::scoutLines,
                                               &ShownOverlays::position};

bool HasShownFlag(OverlayType type) {
    return type >= OverlayType::Modality && type <= OverlayType::Position;
}

} // namespace

DMPresentationState::DMPresentationState(bool invert, bool mirror, int angle, const RECT& displayedArea,
                                         const DMWindowLevel& window, const ShownOverlays& shown)
    : mInvert(invert), mDisplayedImageArea(displayedArea), mWindowLevel(window), mShown(shown) {
    mTransformation.SetMirrorFlag(mirror);
    mTransformation.SetAngle(static_cast<float>(angle));
    if (!IsValid())
        MakeValid();
}

DMPresentationState::DMPresentationState(const DMPresentationState& other) : DMNamedObject(other) {
    *this = other;
}

DMPresentationState& DMPresentationState::operator=(const DMPresentationState& other) {
    if (this == &other)
        return *this;
    ChangeGuarded("operator=(..)", [&] {
        DMNamedObject::operator=(other);
        mInvert = other.mInvert;
        mTransformation = other.mTransformation;
        mDisplayedImageArea = other.mDisplayedImageArea;
        mWindowLevel = other.mWindowLevel;
        mShown = other.mShown;
        overlays = other.overlays;
    });
    return *this;
}

void DMPresentationState::ChangeGuarded(const std::string& operation, const std::function<void()>& change) {
    try {
        change();
        Validate();
    } catch (const DMException& exception) {
        LogException(LogLevel::Error, exception);
        LogTrace(LogLevel::Error,
                 "Catching a DMException in DMPresentationState::" + operation + ":\n" + exception.what());
        MakeValid();
    }
}

bool DMPresentationState::IsEqual(const DMPresentationState& other) const {
    return mInvert == other.mInvert && mTransformation == other.mTransformation &&
           mDisplayedImageArea == other.mDisplayedImageArea && mWindowLevel == other.mWindowLevel &&
           mShown == other.mShown && overlays == other.overlays;
}

bool DMPresentationState::IsOverlayShown(OverlayType type) const {
    return HasShownFlag(type) && mShown.*shownFlags[static_cast<int>(type)];
}

void DMPresentationState::ShowOverlay(OverlayType type, bool shown) {
    if (HasShownFlag(type))
        mShown.*shownFlags[static_cast<int>(type)] = shown;
}

bool DMPresentationState::HasOverlayObject(OverlayType type) const {
    return type >= OverlayType::Annotations && type <= OverlayType::Position;
}

DMOverlay* DMPresentationState::GetOverlay(OverlayType type) const {
    const auto found = overlays.find(type);
    return found == overlays.end() ? nullptr : found->second.get();
}

void DMPresentationState::SetOverlay(OverlayType type, std::shared_ptr<DMOverlay> overlay) {
    if (!HasOverlayObject(type))
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          "Unknown overlay type: " + std::to_string(static_cast<int>(type)));
    if (overlay)
        overlays[type] = std::move(overlay);
    else
        overlays.erase(type);
}

bool DMPresentationState::MirrorHorizontally() {
    mTransformation.SetMirrorFlag(!IsMirrored());
    return IsMirrored();
}

void DMPresentationState::MirrorVertically() {
    const int angle = mTransformation.GetRotationAngle();
    mTransformation.SetAngle(static_cast<float>((angle + 180) % 360));
    MirrorHorizontally();
}

void DMPresentationState::RotateClockwise() {
    ChangeGuarded("RotateClockwise(..)", [this] { mTransformation.Rotate(90); });
}

void DMPresentationState::RotateCounterClockwise() {
    ChangeGuarded("RotateCounterClockwise(..)", [this] { mTransformation.Rotate(270); });
}

void DMPresentationState::SetAngle(int angle) {
    ChangeGuarded("SetAngle(..)", [=, this] { mTransformation.SetAngle(static_cast<float>(angle)); });
}

void DMPresentationState::SetDisplayedImageArea(const RECT& area) {
    ChangeGuarded("SetDisplayedImageArea(..)", [&] { mDisplayedImageArea = area; });
}

DMTransformation DMPresentationState::GetTransformationWithoutAspectRatio() const {
    DMTransformation transformation = mTransformation;
    transformation.SetAspectRatio(1);
    return transformation;
}

void DMPresentationState::Validate() const {
    if (!IsAngleValid())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "The rotation angle is not valid.\n");
    if (!IsDisplayedImageAreaValid())
        throw DMException(DMBasicErrorCode::OBJECT_INVALID, "The displayed image area is not valid.\n");
}

bool DMPresentationState::IsDisplayedImageAreaValid() const {
    return mDisplayedImageArea.right >= mDisplayedImageArea.left &&
           mDisplayedImageArea.bottom >= mDisplayedImageArea.top;
}

void DMPresentationState::MakeValid() {
    if (!IsAngleValid())
        mTransformation.SetAngle(0);
    if (!IsDisplayedImageAreaValid())
        mDisplayedImageArea = GetDefaultDisplayedImageArea();
}
