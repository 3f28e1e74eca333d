#include "LumedraDataModel/Settings/HangingProtocols/DMViewPortPresentationStateSetting.h"

#include "LumedraDataModel/Settings/HangingProtocols/DMImageSortingDataSetting.h"
#include "LumedraDataModel/Settings/Viewing/DMWindowLevelSetting.h"
#include "LumedraInfrastructure/Errors/Log.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"

namespace {

constexpr std::pair<OverlayType, const char*> overlayFlags[] = {
    {OverlayType::Annotations, "mShowAnnotationsOverlay"},
    {OverlayType::ScoutLines, "mShowScoutLinesOverlay"},
    {OverlayType::Dicom, "mShowDicomOverlay"},
    {OverlayType::Modality, "mShowModalityOverlay"},
    {OverlayType::Shutters, "mShowShuttersOverlay"},
    {OverlayType::Position, "mShowPositionOverlay"},
};

} // namespace

std::unique_ptr<DMComplexSetting> DMViewPortPresentationStateSetting::CreateElementSetting(const std::string& name,
                                                                                           DMNamedObject* element) {
    if (name == "mWindowLevel")
        return std::make_unique<DMWindowLevelSetting>(name, element);
    return std::make_unique<DMImageSortingDataSetting>(name, element);
}

void DMViewPortPresentationStateSetting::ExchangeMembers() {
    ExchangeZoom();
    bool isAnimated = object.IsAnimated();
    ExchangeBool(isAnimated, "mAnimationMode");
    object.SetAnimationMode(isAnimated);
    object.SetDicomOverlayConfiguration(
        ExchangeTarget(object.GetDicomOverlayConfiguration(), "mpDicomOverlayConfiguration"));
    object.SetWindowLevelPreset(ExchangeTarget(object.GetWindowLevelPreset(), "mWindowLevelPreset"));
    ExchangeGeometry();
    ExchangeOverlays();
    ExchangeObject(&object.GetWindowLevel(), "mWindowLevel");
    ExchangeObject(&object.GetImageSortingData(), "mImageSortSettings");
}

void DMViewPortPresentationStateSetting::ExchangeZoom() {
    float percentage = object.GetZoomFactor() * 100;
    bool isFitToWindow = object.IsFitToWindow();
    ExchangeFloat(percentage, "mZoomFactor");
    ExchangeBool(isFitToWindow, "FitToWindow");
    if (GetMode() != Mode::WriteToObject)
        return;
    object.SetFitToWindow(isFitToWindow);
    object.GetTransformation().SetZoomFactor(percentage / 100);
    if (!object.IsZoomFactorValid()) {
        object.SetFitToWindow(true);
        object.SetZoomFactor(1);
    }
}

void DMViewPortPresentationStateSetting::ExchangeGeometry() {
    RECT area = object.GetDisplayedImageArea();
    bool isInverted = object.IsInverted();
    bool isMirrored = object.IsMirrored();
    int angle = static_cast<int>(object.GetTransformation().GetAngle());
    auto alignment = object.GetImageAlignment();
    ExchangeRect(area, "mDisplayedImageArea");
    ExchangeBool(isInverted, "mInvert");
    ExchangeBool(isMirrored, "mMirror");
    ExchangeInt(angle, "mRotateAngle");
    ExchangeInt(alignment, "mImageAlignment");
    if (GetMode() != Mode::WriteToObject)
        return;
    object.SetDisplayedImageArea(area);
    object.SetInverted(isInverted);
    object.GetTransformation().SetMirrorFlag(isMirrored);
    object.SetAngle(angle);
    object.SetImageAlignment(alignment);
    if (!object.IsImageAlignmentValid())
        LogTrace(LogLevel::Error, "Invalid image alignment: " + std::to_string(static_cast<int>(alignment)) + ".\n");
}

void DMViewPortPresentationStateSetting::ExchangeOverlays() {
    for (const auto& [type, name] : overlayFlags) {
        bool isShown = object.IsOverlayShown(type);
        ExchangeBool(isShown, name);
        object.ShowOverlay(type, isShown);
    }
    bool isNavigatorShown = object.IsNavigatorShown();
    ExchangeBool(isNavigatorShown, "mShowNavigator");
    object.ShowNavigator(isNavigatorShown);
}

// A stored key may name an object of another class: that is no target.
template <class Target>
Target* DMViewPortPresentationStateSetting::ExchangeTarget(Target* member, const std::string& name) {
    return dynamic_cast<Target*>(ExchangePointer(member, name));
}
