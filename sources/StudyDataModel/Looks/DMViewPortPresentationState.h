#pragma once

#include "StudyDataModel/Looks/DMPresentationState.h"
#include "StudyDataModel/Sorting/DMImageSortingData.h"

#include <limits>
#include <memory>
#include <string>

class DMDicomOverlayConfiguration;
class DMFrame;
class DMPositionOverlay;

enum class ImageAlignment { Centered = 0, Top = 1, Bottom = 2, Left = 3, Right = 4 };

// How a viewport shows images: the presentation state of an image and what belongs to the viewport itself: the order of
// the images, fit to window or a zoom, alignment, the DICOM text overlay and the window preset.
class DMViewPortPresentationState : public DMPresentationState {
public:
    DMViewPortPresentationState() = default;
    // The viewport's own members start from their defaults.
    explicit DMViewPortPresentationState(const DMPresentationState& state) : DMPresentationState(state) {}

    void DeleteOverlay(OverlayType type); // other states that share it keep it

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

    // The place of the picture, also of one that is shown no more. Points and sizes are pixels of the viewport; what is
    // out of range is limited.
    SIZE GetViewPortSize() const { return mViewPortSize; }
    void SetViewPortSize(SIZE size);
    void Fit(); // the whole image into the viewport, from now on
    float FindFittingZoom() const { return FindFittingZoom(mViewPortSize); }
    bool LimitFit(float zoom); // a fitted image is not larger than with this zoom; true when it was fitted anew
    float GetLimitOfFit(SIZE viewPort) const; // in relation to what would fill this one; infinity: there is none
    void AlignImage();
    void SetZoom(float zoom); // about the middle of the viewport
    void ZoomAbout(float factor, PointF point);
    void PanBy(float dx, float dy);
    // Clockwise, and left to right, as the user sees it. This pixel of the image stays in its place.
    void Turn(float angle, PointF pixel);
    void Mirror(PointF pixel);
    PointF GetMiddleOfPicture() const; // the pixel in the middle of what he sees of the image

    bool IsAnimated() const { return mAnimationMode; } // plays its frames as a movie
    void SetAnimationMode(bool animated) { mAnimationMode = animated; }
    bool GetOutputFlag() const { return mOutputFlag; } // the video output draws gray scales
    void SetOutputFlag(bool flag) { mOutputFlag = flag; }
    // A bar at the right edge, which leads through the frames
    bool IsNavigatorShown() const { return mShowNavigator; }
    void ShowNavigator(bool shown) { mShowNavigator = shown; }
    static constexpr int navigatorWidth = 6; // pixels of a screen of 96 dpi

    DMImageSortingData& GetImageSortingData() { return mImageSortSettings; }
    const DMImageSortingData& GetImageSortingData() const { return mImageSortSettings; }
    void SetImageSortingData(const DMImageSortingData& sorting) { mImageSortSettings = sorting; }

    // The window preset is where a hanging protocol got its window from; null: a window of its own. Both become null
    // when their owner deletes them.
    DMDicomOverlayConfiguration* GetDicomOverlayConfiguration() const { return mpDicomOverlayConfiguration.Get(); }
    void SetDicomOverlayConfiguration(DMDicomOverlayConfiguration* configuration);
    DMWindowLevel* GetWindowLevelPreset() const { return mWindowLevelPreset.Get(); }
    void SetWindowLevelPreset(DMWindowLevel* preset) { mWindowLevelPreset = preset; }

    // The patient-orientation letters for the displayed area of the frame; made on first use.
    DMPositionOverlay* UpdatePositionOverlay(const DMFrame& frame, const RECT& area);
    std::unique_ptr<DMPositionOverlay> CreatePositionOverlay(const DMFrame& frame, const RECT& area) const;

protected:
    void PutInPlace(); // after a turn of the image or another size of the viewport

    SIZE mViewPortSize;
    SIZE mImageSize; // of the image that is shown, or was last
    float mGreatestFit = std::numeric_limits<float>::infinity();

private:
    float FindFittingZoom(SIZE viewPort) const;
    void MoveToEdge();
    void ZoomTo(float zoom, PointF point);
    RectF GetShownImage() const;   // all of it, also what lies outside the viewport
    bool IsImageAtItsEdge() const; // the one that its alignment names

    DMImageSortingData mImageSortSettings;
    bool mFitToWindow = true;
    bool mIsAligned = false;
    platform::WeakPointer<DMDicomOverlayConfiguration> mpDicomOverlayConfiguration;
    bool mAnimationMode = false;
    ImageAlignment mImageAlignment = ImageAlignment::Centered;
    platform::WeakPointer<DMWindowLevel> mWindowLevelPreset;
    bool mOutputFlag = false;
    bool mShowNavigator = false;
};
