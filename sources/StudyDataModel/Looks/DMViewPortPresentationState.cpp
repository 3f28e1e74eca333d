#include "StudyDataModel/Looks/DMViewPortPresentationState.h"

#include "LumedraInfrastructure/Errors/Log.h"
#include "LumedraInfrastructure/Values/Numbers.h"
#include "Platform/Texts/StringTable.h"
#include "Platform/Texts/TextIds.h"
#include "StudyDataModel/Annotations/DMPositionOverlay.h"
#include "StudyDataModel/Images/DMFrame.h"
#include "StudyDataModel/Looks/DMDicomOverlayConfiguration.h"

namespace {

RECT MapToOverlay(const DMFrame& frame, const RECT& area) {
    return frame.GetTransformation().ImageToDisplayIntRect(area);
}

} // namespace

void DMViewPortPresentationState::DeleteOverlay(OverlayType type) {
    if (GetOverlay(type))
        SetOverlay(type, nullptr);
}

void DMViewPortPresentationState::CheckZoomFactor(float zoom) {
    if (!(zoom >= 0.01F && zoom <= 32))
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
