#pragma once

#include "Platform/Types.h"
#include "StudyDataModel/DMTransformation.h"
#include "StudyDataModel/DMWindowLevel.h"

class DMOverlay;

// What lies over an image. Numbered as views, settings and overlays name them.
enum class OverlayType { Modality = 0, Shutters = 1, Annotations = 2, ScoutLines = 3, Position = 4, Dicom = 5 };

// How an image is shown. The state keeps itself valid: a change that would break it is logged and mended instead of
// failing. It borrows its overlays and never deletes them.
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

    virtual bool IsEqual(const DMPresentationState& other) const;

    virtual bool IsOverlayShown(OverlayType type) const;
    virtual void ShowOverlay(OverlayType type, bool shown);
    virtual DMOverlay* GetOverlay(OverlayType type) const;
    virtual void SetOverlay(OverlayType type, DMOverlay* overlay);
    virtual void DetachOverlays();

    bool MirrorHorizontally(); // the new state of the mirror
    void MirrorVertically();
    void RotateClockwise();
    void RotateCounterClockwise();
    void SetAngle(int angle);
    bool IsInverted() const { return mInvert; }
    void SetInverted(bool invert) { mInvert = invert; }
    bool IsMirrored() const { return mTransformation.IsMirrored(); }

    const RECT& GetDisplayedImageArea() const { return mDisplayedImageArea; }
    void SetDisplayedImageArea(const RECT& area);
    static RECT GetDefaultDisplayedImageArea() { return {}; }
    const DMWindowLevel& GetWindowLevel() const { return mWindowLevel; }
    void SetWindowLevel(double centre, double width);
    void SetWindowLevel(const DMWindowLevel& window);

    DMTransformation& GetTransformation() { return mTransformation; } // views change it in place
    const DMTransformation& GetTransformation() const { return mTransformation; }
    void SetTransformation(const DMTransformation& transformation) { mTransformation = transformation; }
    DMTransformation GetTransformationWithoutAspectRatio() const;

    virtual bool Validate() const; // throws what is wrong
    virtual bool IsValid() const;
    bool IsAngleValid() const;
    bool IsDisplayedImageAreaValid() const;
    void MakeValid();

protected:
    bool mInvert;
    RECT mDisplayedImageArea;
    DMWindowLevel mWindowLevel;
    ShownOverlays mShown;
    DMOverlay* mpAnnotationsOverlay = nullptr;
    DMOverlay* mpScoutLinesOverlay = nullptr;
    DMOverlay* mpPositionOverlay = nullptr;
    DMTransformation mTransformation;
};
