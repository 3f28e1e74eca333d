#pragma once

#include "Platform/Types.h"
#include "StudyDataModel/DMImageTransformation.h"

#include <cstdint>
#include <memory>
#include <string>

class DMAnnotationsOverlay;
class DMCalibrationInfo;
class DMDataset;
class DMImage;
class DMPresentationState;
class DMTransformation;
class DMViewPortPresentationState;

// One frame of one image, as viewers, display sets and printing show it. A frame must not outlive its image. Two frames
// are equal when image and number are.
class DMFrame {
public:
    DMFrame();
    DMFrame(DMImage* image, int number); // numbers start at 1
    DMFrame(const DMFrame& other);       // with a copy of the other's own presentation state
    DMFrame& operator=(const DMFrame& other);
    virtual ~DMFrame();

    bool operator==(const DMFrame& other) const;

    DMImage* GetImage() const { return mpImage; }
    int GetFrameNumber() const { return mFrameNumber; }
    bool IsValid() const; // the image is loaded and the frame is one of it
    DMDataset* GetDataset() const;
    SIZE GetImageSize() const;

    // With a default a missing value gives the default, without one it throws. Without an image the value stays.
    template <class Value>
    void GetInstanceProperty(std::uint32_t tag, Value& value) const;
    template <class Value>
    void GetInstanceProperty(std::uint32_t tag, Value& value, const Value& missing) const;
    bool GetAttributeValue(std::uint32_t tag, bool children, bool ancestors, std::string& text) const;

    const DMImageTransformation& GetImageTransformation() const { return mImageTransformation; }
    void SetImageTransformation(const DMImageTransformation& transformation) { mImageTransformation = transformation; }

    DMPresentationState* GetPresentationState() const; // its own, else the image's
    DMViewPortPresentationState* GetOwnPresentationState() const { return mpPresentationState.get(); }
    DMPresentationState* GetImagePresentationState() const;
    void SetPresentationState(const DMViewPortPresentationState& state);
    DMAnnotationsOverlay* GetAnnotationsOverlay() const;

    // Frames of a stack (CT, MR, US, XA, NM) share orientation and presentation with the whole list.
    bool IsStackModality() const { return mIsStackModality; }
    bool HasModalityOverlay() const { return mHasModalityOverlay; }
    bool HasShutters() const { return mHasShutters; }

    bool IsColor() const;
    bool IsInverse() const;
    double GetPixelAspectRatio() const;
    bool GetCalibration(DMCalibrationInfo& calibration) const;
    bool SetCalibration(const DMCalibrationInfo& calibration);
    DMTransformation GetTransformation() const; // image pixels to square pixels

private:
    DMImage& CheckParentImage() const;

    DMImage* mpImage = nullptr;
    int mFrameNumber = 0;
    std::unique_ptr<DMViewPortPresentationState> mpPresentationState;
    DMImageTransformation mImageTransformation;
    bool mIsStackModality = false;
    bool mHasModalityOverlay = false;
    bool mHasShutters = false;
};
