#pragma once

#include "Platform/Types.h"
#include "StudyDataModel/DMTransformation.h"
#include "StudyDataModel/DMWindowLevel.h"

#include <functional>
#include <map>
#include <memory>
#include <string>

class DMOverlay;

// What lies over an image. Numbered as views, settings and overlays name them.
enum class OverlayType { Modality = 0, Shutters = 1, Annotations = 2, ScoutLines = 3, Position = 4, Dicom = 5 };

// How an image is shown. The state keeps itself valid: a change of angle or displayed area that would break it is
// logged and mended instead of failing.
//
// Copies of a state share its overlays. An overlay lives as long as one of them, or its maker, keeps it.
class DMPresentationState : public DMNamedObject {
public:
    struct ShownOverlays {
        bool shutters = true;
        bool modality = true;
        bool annotations = true;
        bool scoutLines = false;
        bool position = true;

        bool operator==(const ShownOverlays&) const = default;
    };

    DMPresentationState() : DMPresentationState(false, false, 0, {}, {0, DMWindowLevel::NoWindow}, {}) {}
    DMPresentationState(bool invert, bool mirror, int angle, const RECT& displayedArea, const DMWindowLevel& window,
                        const ShownOverlays& shown);
    DMPresentationState(const DMPresentationState& other);
    DMPresentationState& operator=(const DMPresentationState& other);
    ~DMPresentationState() override = default;

    virtual bool IsEqual(const DMPresentationState& other) const; // the names do not matter

    // The text overlay of type Dicom belongs to viewports; here it is never shown.
    virtual bool IsOverlayShown(OverlayType type) const;
    virtual void ShowOverlay(OverlayType type, bool shown);
    // Modality overlay and shutters are part of the image: only the other types have an object. Null when there is
    // none.
    DMOverlay* GetOverlay(OverlayType type) const;
    void SetOverlay(OverlayType type, std::shared_ptr<DMOverlay> overlay);
    void DetachOverlays() { overlays.clear(); }

    bool IsInverted() const { return mInvert; }
    void SetInverted(bool invert) { mInvert = invert; }

    // Turns and mirrors leave the picture where it is; see DMTransformation for those about a point of the display.
    bool IsMirrored() const { return mTransformation.IsMirrored(); }
    bool MirrorHorizontally(); // the new state of the mirror
    void MirrorVertically();
    void RotateClockwise();
    void RotateCounterClockwise();
    void SetAngle(int angle);

    const RECT& GetDisplayedImageArea() const { return mDisplayedImageArea; }
    void SetDisplayedImageArea(const RECT& area);
    static RECT GetDefaultDisplayedImageArea() { return {}; }

    DMWindowLevel& GetWindowLevel() { return mWindowLevel; }
    const DMWindowLevel& GetWindowLevel() const { return mWindowLevel; }
    void SetWindowLevel(double centre, double width) { mWindowLevel.Set(centre, width); }
    void SetWindowLevel(const DMWindowLevel& window) { mWindowLevel = window; }

    DMTransformation& GetTransformation() { return mTransformation; } // views change it in place
    const DMTransformation& GetTransformation() const { return mTransformation; }
    void SetTransformation(const DMTransformation& transformation) { mTransformation = transformation; }
    DMTransformation GetTransformationWithoutAspectRatio() const;

    void Validate() const; // throws what is wrong
    bool IsValid() const { return IsAngleValid() && IsDisplayedImageAreaValid(); }
    bool IsAngleValid() const { return mTransformation.IsRightAngle(); }
    bool IsDisplayedImageAreaValid() const; // an empty one is valid
    void MakeValid();

protected:
    virtual bool HasOverlayObject(OverlayType type) const;

private:
    void ChangeGuarded(const std::string& operation, const std::function<void()>& change);

    bool mInvert = false;
    RECT mDisplayedImageArea; // in image pixels; the whole image ends with its columns and rows
    DMWindowLevel mWindowLevel{0, DMWindowLevel::NoWindow};
    ShownOverlays mShown;
    std::map<OverlayType, std::shared_ptr<DMOverlay>> overlays; // no null ones
    DMTransformation mTransformation;
};
