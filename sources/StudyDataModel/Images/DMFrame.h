#pragma once

#include "StudyDataModel/Images/DMImage.h"

#include <cstdint>
#include <memory>
#include <string>

class DMViewPortPresentationState;
struct SIZE;

bool IsStackModality(std::string_view modality); // whose images are seen one behind the other
// "frame 5 of image 2": the same for all readers, however the images of a series are sorted. Without a frame the whole
// image is meant.
std::string DescribeNumber(int frame, const DMDicomTreeElement& image);
// "3 Apical 4CH": the series that the image is of.
std::string DescribeSeries(const DMDicomTreeElement& image);
// "3 Apical 4CH, image 2": where others find it.
std::string DescribePlace(int frame, const DMDicomTreeElement& image);

// One frame of one image, as viewers, display sets and printing show it. It has nothing but a presentation state, if
// somebody gives it one: all else belongs to the image, which a frame must not outlive. Two frames are equal when image
// and number are.
class DMFrame {
public:
    DMFrame();                           // no image: nothing to be had of it
    DMFrame(DMImage* image, int number); // numbers start at 1
    DMFrame(const DMFrame& other);       // with a copy of the other's own presentation state
    DMFrame& operator=(const DMFrame& other);
    ~DMFrame();

    bool operator==(const DMFrame& other) const {
        return mpImage == other.mpImage && mFrameNumber == other.mFrameNumber;
    }

    DMImage* GetImage() const { return mpImage; }
    int GetFrameNumber() const { return mFrameNumber; }
    bool IsValid() const { return mpImage && mpImage->IsLoaded() && mFrameNumber != 0; }
    DMDataset* GetDataset() const { return mpImage ? mpImage->GetDataset() : nullptr; }
    SIZE GetImageSize() const;

    // As DMImage has them, of this frame. Without an image the value stays.
    template <class Value>
    void GetInstanceProperty(std::uint32_t tag, Value& value, const std::type_identity_t<Value>& missing) const {
        if (mpImage)
            mpImage->GetFrameProperty(mFrameNumber, tag, value, missing);
    }
    std::optional<std::string> GetAttributeValue(std::uint32_t tag, Relatives relatives = Relatives::None) const;

    const Slice& GetSlice() const { return CheckParentImage().GetSlice(mFrameNumber); }
    DMImageTransformation GetImageTransformation() const;

    DMViewPortPresentationState* GetOwnPresentationState() const { return mpPresentationState.get(); }
    DMPresentationState* GetImagePresentationState() const;
    DMWindowLevel GetWindowLevel() const; // that it came with; throws without an image
    void SetPresentationState(const DMViewPortPresentationState& state);
    void ForgetPresentationState();
    std::shared_ptr<DMAnnotationsOverlay> GetAnnotationsOverlay() const {
        return mpImage ? mpImage->GetAnnotationsOverlay() : nullptr;
    }

    // Frames of a stack share orientation and presentation with the whole list.
    bool IsStackModality() const;
    bool HasModalityOverlay() const;
    bool HasShutters() const;

    // These throw without an image.
    bool IsColor() const { return CheckParentImage().IsColor(); }
    bool IsInverse() const { return CheckParentImage().IsInverse(); }
    double GetPixelAspectRatio() const { return CheckParentImage().GetPixelAspectRatio(); }
    bool GetCalibration(DMCalibrationInfo& info) const { return CheckParentImage().GetCalibration(info, mFrameNumber); }
    bool SetCalibration(const DMCalibrationInfo& info) { return CheckParentImage().SetCalibration(info); }
    DMTransformation GetTransformation() const;

private:
    DMImage& CheckParentImage() const;

    DMImage* mpImage = nullptr;
    int mFrameNumber = 0;
    std::unique_ptr<DMViewPortPresentationState> mpPresentationState;
};
