#include "StudyDataModel/Looks/DMPresentationState.h"

#include "LumedraInfrastructure/Errors/Log.h"

DMPresentationState::Overlays& DMPresentationState::Overlays::operator=(const Overlays& other) {
    constexpr auto annotations = static_cast<std::size_t>(OverlayType::Annotations);
    byType[annotations] = other.byType[annotations];
    frameNumber = other.frameNumber;
    return *this;
}

void DMPresentationState::SetLook(const Look& newLook) {
    ChangeGuarded("SetLook(..)", [&] { look = newLook; });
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

void DMPresentationState::SetOverlay(OverlayType type, std::shared_ptr<DMOverlay> overlay) {
    if (type == OverlayType::Modality || type == OverlayType::Shutters)
        throw DMException(DMBasicErrorCode::FUNCTION_FAILED,
                          "Unknown overlay type: " + std::to_string(static_cast<int>(type)));
    overlays.byType.at(static_cast<std::size_t>(type)) = std::move(overlay);
}

void DMPresentationState::SetAngle(int angle) {
    ChangeGuarded("SetAngle(..)", [=, this] { look.transformation.SetAngle(static_cast<float>(angle)); });
}

void DMPresentationState::SetDisplayedImageArea(const RECT& area) {
    ChangeGuarded("SetDisplayedImageArea(..)", [&] { look.displayedImageArea = area; });
}

DMTransformation DMPresentationState::GetTransformationWithoutAspectRatio() const {
    DMTransformation transformation = look.transformation;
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
    return look.displayedImageArea.right >= look.displayedImageArea.left &&
           look.displayedImageArea.bottom >= look.displayedImageArea.top;
}

void DMPresentationState::MakeValid() {
    if (!IsAngleValid())
        look.transformation.SetAngle(0);
    if (!IsDisplayedImageAreaValid())
        look.displayedImageArea = GetDefaultDisplayedImageArea();
}
