#pragma once

#include "DicomDataModel/DMDicomTreeElement.h"
#include "Platform/Types.h"

#include <cstdint>
#include <memory>
#include <string>

class DMAnnotationsOverlay;
class DMCalibrationInfo;
class DMDataset;
class DMFrame;
class DMFrameList;
class DMImageTransformation;
class DMPixelData;
class DMPresentationState;
class DMTransformation;

enum class ImagePlane { Unknown = 0, Axial = 1, Coronal = 2, Sagittal = 3 };

// An image of the work list. It starts with the attributes of the archive's answer and is loaded when it gets its data
// set; values of the answer win over those of the data set. It owns its frames, presentation state and annotations.
// SetDataset may come from a pool thread, before the user-interface thread hears of it; all else is for the latter.
class DMImage : public DMDicomTreeElement {
public:
    explicit DMImage(DMDicomTreeElement* parent = nullptr, Children children = {}, bool selected = false);
    ~DMImage() override;

    DMDataset* GetDataset() const { return dataset.get(); }
    DMPixelData* GetPixelData() const;
    // An image keeps the first data set it is given; a further one is handed back.
    std::unique_ptr<DMDataset> SetDataset(std::unique_ptr<DMDataset> received);
    // Checks a newly given data set; one that belongs to another image is dropped. Never throws.
    void ValidateDataset();
    bool IsLoaded() const { return valid && dataset; }
    bool Validate(std::string* reason = nullptr) const; // why not is logged
    std::string GetInvalidReason() const;

    std::optional<std::string> GetAttributeValue(std::uint32_t tag, Relatives relatives = Relatives::None,
                                                 ValueForm form = ValueForm::Display) const override;
    bool HasAttributeValue(std::uint32_t tag, Relatives relatives) const; // in the archive's answer
    bool PutAttribute(const DMDicomAttribute& attribute);                 // into the data set

    // For Value double, std::int16_t, std::uint16_t, std::int32_t, std::uint32_t and std::string. Numbers come from the
    // data set alone; without one the value stays as it is. A missing value throws, or is the default where one is
    // given.
    template <class Value>
    void GetInstanceProperty(std::uint32_t tag, Value& value) const;
    template <class Value>
    void GetInstanceProperty(std::uint32_t tag, Value& value, const Value& missing) const;
    std::string GetAndConvertToString(std::uint32_t tag) const;

    DMPresentationState* GetPresentationState(); // made on first use
    void CreatePresentationState();
    DMFrameList* GetFrameList(); // made on first use; null without a data set
    DMFrame* GetFirstFrame() const;
    DMAnnotationsOverlay* GetAnnotationsOverlay(); // read from the stored records on first use

    void SetOrientation(const DMImageTransformation& orientation);
    std::uint16_t GetRows() const;
    std::uint16_t GetColumns() const;
    void ComputeImagePlane();
    ImagePlane GetImagePlane() const { return plane; }

    bool IsStructuredReport() const;
    bool IsKeyObject() const;
    bool IsMammoTechnicianReport() const;
    bool IsBreast() const;
    bool IsColor() const;
    bool IsInverse() const;
    bool IsSupportedForProcessing() const;

    void SetMammoOrientation(int code);
    int GetMammoOrientation() const { return mammoOrientation; }
    bool IsMammoOrientationKnown() const { return mammoOrientationKnown; }

    double GetPixelAspectRatio() const; // height of a pixel divided by its width
    bool GetPixelSpacing(double& row, double& column) const;
    bool GetCalibration(DMCalibrationInfo& calibration) const; // of the image as displayed; false when there is none
    bool SetCalibration(const DMCalibrationInfo& calibration); // true when it replaced another
    DMTransformation GetTransformation() const;                // image pixels to square pixels
    RECT ImageRectToDisplay(const RECT& rect) const;

private:
    void CheckSopInstanceUid() const;
    void CheckDatasetAgreement(std::uint32_t tag) const;
    void DiscardDataset(const std::string& reason);
    std::unique_ptr<DMAnnotationsOverlay> CreateAnnotationsOverlay() const;
    bool IsCalibrationFromPixelSpacing(const std::string& calibration) const;

    std::unique_ptr<DMDataset> dataset;
    std::unique_ptr<DMPresentationState> presentationState;
    std::unique_ptr<DMAnnotationsOverlay> annotationsOverlay; // lent to the presentation state
    std::unique_ptr<DMFrameList> frameList;
    ImagePlane plane = ImagePlane::Unknown;
    bool valid = false;
    bool mammoOrientationKnown = false;
    int mammoOrientation = 0;
    mutable double pixelAspectRatio = -1; // not read yet
};
