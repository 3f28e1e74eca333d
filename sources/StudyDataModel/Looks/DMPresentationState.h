#pragma once

#include "Platform/Drawing/Geometry.h"
#include "StudyDataModel/Images/DMTransformation.h"
#include "StudyDataModel/Looks/DMWindowLevel.h"

#include <array>
#include <functional>
#include <memory>
#include <string>

class DMOverlay;

// What lies over an image. Numbered as views, settings and overlays name them.
enum class OverlayType { Modality = 0, Shutters = 1, Annotations = 2, ScoutLines = 3, Position = 4, Dicom = 5 };
inline constexpr std::size_t overlayTypeCount = 6;

using ShownOverlays = std::array<bool, overlayTypeCount>; // by OverlayType

// How an image looks. A plain value, which views, undo and linked viewports copy, keep and compare as they like.
struct Look {
    DMWindowLevel window{0, DMWindowLevel::NoWindow};
    bool invert = false;
    DMTransformation transformation;
    RECT displayedImageArea; // in image pixels
    ShownOverlays shownOverlays{true, true, true, false, true, true};

    bool operator==(const Look&) const = default; // the name of the window does not matter
};

// The look of an image and what lies over it. The state keeps itself valid: a change of angle or displayed area that
// would break it is logged and mended instead of failing.
//
// Annotations belong to the image, so copies of a state share them. All other overlays stay with the view that made
// them: a copy has none, and a state that is assigned another one keeps its own.
class DMPresentationState : public DMNamedObject {
public:
    DMPresentationState() = default;
    explicit DMPresentationState(const Look& look) { SetLook(look); }

    const Look& GetLook() const { return look; }
    void SetLook(const Look& newLook);

    bool IsOverlayShown(OverlayType type) const { return look.shownOverlays.at(static_cast<std::size_t>(type)); }
    void ShowOverlay(OverlayType type, bool shown) { look.shownOverlays.at(static_cast<std::size_t>(type)) = shown; }
    // Modality overlay and shutters are part of the image: only the other types have an object. Null when there is
    // none.
    DMOverlay* GetOverlay(OverlayType type) const { return overlays.byType.at(static_cast<std::size_t>(type)).get(); }
    void SetOverlay(OverlayType type, std::shared_ptr<DMOverlay> overlay);
    // The frame of a multi-frame image that is shown, since others have other annotations; 0: those of all are shown.
    int GetFrameNumber() const { return overlays.frameNumber; }
    void SetFrameNumber(int number) { overlays.frameNumber = number; }
    void DetachOverlays() { overlays.byType = {}; }
    // For whoever has to draw later, or elsewhere, what the view shows now.
    void ShareOverlays(const DMPresentationState& view) {
        overlays.byType = view.overlays.byType;
        overlays.frameNumber = view.overlays.frameNumber;
    }

    bool IsInverted() const { return look.invert; }
    void SetInverted(bool invert) { look.invert = invert; }

    // Turns and mirrors leave the picture where it is; see DMTransformation for those about a point of the display.
    bool IsMirrored() const { return look.transformation.IsMirrored(); }
    void SetAngle(int angle);

    const RECT& GetDisplayedImageArea() const { return look.displayedImageArea; }
    void SetDisplayedImageArea(const RECT& area);
    static RECT GetDefaultDisplayedImageArea() { return {}; }

    DMWindowLevel& GetWindowLevel() { return look.window; }
    const DMWindowLevel& GetWindowLevel() const { return look.window; }
    void SetWindowLevel(double centre, double width) { look.window.Set(centre, width); }
    void SetWindowLevel(const DMWindowLevel& window) { look.window = window; }

    DMTransformation& GetTransformation() { return look.transformation; } // views change it in place
    const DMTransformation& GetTransformation() const { return look.transformation; }
    void SetTransformation(const DMTransformation& transformation) { look.transformation = transformation; }
    DMTransformation GetTransformationWithoutAspectRatio() const;

    void Validate() const; // throws what is wrong
    bool IsValid() const { return IsAngleValid() && IsDisplayedImageAreaValid(); }
    bool IsAngleValid() const { return look.transformation.IsRightAngle(); }
    bool IsDisplayedImageAreaValid() const; // an empty one is valid
    void MakeValid();

private:
    struct Overlays {
        Overlays() = default;
        Overlays(const Overlays& other) { *this = other; }
        Overlays& operator=(const Overlays& other);

        std::array<std::shared_ptr<DMOverlay>, overlayTypeCount> byType;
        int frameNumber = 0;
    };

    void ChangeGuarded(const std::string& operation, const std::function<void()>& change);

    Look look;
    Overlays overlays;
};
