#pragma once

#include "StudyDataModel/DMImageSortingData.h"
#include "StudyDataModel/DMPresentationState.h"

#include <memory>
#include <string>

class DMDicomOverlayConfiguration;
class DMImage;
class DMPositionOverlay;

enum class ImageAlignment { Centered = 0, Top = 1, Bottom = 2, Left = 3, Right = 4 };

// How a viewport shows images: the presentation state of an image and what belongs to the viewport itself: the order of
// the images, fit to window or a zoom, alignment, the DICOM text overlay and the window preset.
class DMViewPortPresentationState : public DMPresentationState {
public:
    // What a hanging protocol says of a viewport beyond the presentation state of its images.
    struct ViewPortOptions {
        bool showDicomOverlay = true;
        DMDicomOverlayConfiguration* dicomOverlayConfiguration = nullptr;
        ImageAlignment imageAlignment = ImageAlignment::Centered;
        int extraValue = 0;
        DMImageSortingData imageSorting;
        bool outputFlag = false;
        bool showNavigator = false;
    };

    DMViewPortPresentationState() : DMViewPortPresentationState(DMPresentationState()) {}
    // The viewport's own members start from their defaults. Throws when the options are invalid.
    explicit DMViewPortPresentationState(const DMPresentationState& state);
    DMViewPortPresentationState(const DMPresentationState& state, const ViewPortOptions& options);

    bool IsEqual(const DMPresentationState& other) const override; // not for viewports: throws

    bool IsOverlayShown(OverlayType type) const override;
    void ShowOverlay(OverlayType type, bool shown) override;
    void DeleteOverlay(OverlayType type);
    void HideAllOverlays(); // they stay as they are

    void ValidateViewPort(); // throws when zoom or alignment are out of range; the latter becomes Centered
    static void CheckZoomFactor(float zoom); // throws outside 0.01 to 32
    bool IsZoomFactorValid() const;
    bool IsImageAlignmentValid(); // an invalid one becomes Centered
    float GetZoomFactor() const { return GetTransformation().GetZoomFactor(); }
    void SetZoomFactor(float zoom); // one out of range is logged and changes nothing

    bool IsFitToWindow() const { return mFitToWindow; }
    void SetFitToWindow(bool fit) { mFitToWindow = fit; }
    bool IsAligned() const { return mIsAligned; } // the image lies at the edge that its alignment names
    void SetAligned(bool aligned) { mIsAligned = aligned; }
    ImageAlignment GetImageAlignment() const { return mImageAlignment; }
    void SetImageAlignment(ImageAlignment alignment) { mImageAlignment = alignment; }
    static std::string GetImageAlignmentName(ImageAlignment alignment);
    SIZE GetViewPortSize() const { return mViewPortSize; }
    void SetViewPortSize(SIZE size) { mViewPortSize = size; }

    bool IsAnimated() const { return mAnimationMode; } // plays its frames as a movie
    void SetAnimationMode(bool animated) { mAnimationMode = animated; }
    int GetExtraValue() const { return mExtraValue; }
    void SetExtraValue(int value) { mExtraValue = value; }
    bool GetOutputFlag() const { return mOutputFlag; } // the video output draws gray scales
    void SetOutputFlag(bool flag) { mOutputFlag = flag; }
    bool IsNavigatorShown() const { return mShowNavigator; }
    void ShowNavigator(bool shown) { mShowNavigator = shown; }

    DMImageSortingData& GetImageSortingData() { return mImageSortSettings; }
    const DMImageSortingData& GetImageSortingData() const { return mImageSortSettings; }
    void SetImageSortingData(const DMImageSortingData& sorting) { mImageSortSettings = sorting; }

    // Both count the states that point to them, each once.
    DMDicomOverlayConfiguration* GetDicomOverlayConfiguration() const { return mpDicomOverlayConfiguration; }
    void SetDicomOverlayConfiguration(DMDicomOverlayConfiguration* configuration);
    DMWindowLevel* GetWindowLevelPreset() const { return mWindowLevelPreset; } // null: a window of its own
    void SetWindowLevelPreset(DMWindowLevel* preset);

    // The patient-orientation letters for the displayed area of the image; made on first use.
    DMPositionOverlay* UpdatePositionOverlay(const DMImage* image, const RECT& area);
    std::unique_ptr<DMPositionOverlay> CreatePositionOverlay(const DMImage* image, const RECT& area) const;

protected:
    bool HasOverlayObject(OverlayType type) const override;

private:
    template <class Object>
    void PointTo(Object*& member, Object* target);

    DMImageSortingData mImageSortSettings;
    SIZE mViewPortSize;
    bool mFitToWindow = true;
    bool mIsAligned = false;
    int mExtraValue = 0;
    bool mShowDicomOverlay = true;
    DMDicomOverlayConfiguration* mpDicomOverlayConfiguration = nullptr;
    bool mAnimationMode = false;
    ImageAlignment mImageAlignment = ImageAlignment::Centered;
    DMWindowLevel* mWindowLevelPreset = nullptr;
    bool mOutputFlag = false;
    bool mShowNavigator = false;
};
