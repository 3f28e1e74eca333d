#pragma once

#include "DicomDataModel/DataSets/DMDicomTreeElement.h"
#include "LumedraInfrastructure/Errors/DMBasicErrorCode.h"

#include <cstdint>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

class DMAnnotationsOverlay;
class DMCalibrationInfo;
class DMMeasurementAnnotation;
class DMDataset;
class DMFrame;
class DMFrameList;
class DMImageTransformation;
class DMPresentationState;
class DMTransformation;
class DMWindowLevel;
struct Slice;

enum class ImagePlane { Unknown = 0, Axial = 1, Coronal = 2, Sagittal = 3 };

// An image of the work list. It starts with the attributes of the archive's answer and is loaded when it gets its data
// set; values of the answer win over those of the data set. It owns its frames, presentation state and annotations.
// For the user-interface thread.
class DMImage : public DMDicomTreeElement {
public:
    explicit DMImage(DMDicomTreeElement* parent = nullptr, Children children = {}, bool selected = false);
    ~DMImage() override;

    DMDataset* GetDataset() const { return dataset.get(); }
    // For those who need it when the image may have gone. Also for the user-interface thread.
    std::shared_ptr<const DMDataset> ShareDataset() const { return dataset; }
    std::span<const std::uint16_t> GetPixelData() const; // empty when there is none
    // An image keeps the first data set it is given; a further one is handed back.
    std::unique_ptr<DMDataset> SetDataset(std::unique_ptr<DMDataset> received);
    // Checks a newly given data set; one that belongs to another image is dropped. Never throws.
    void ValidateDataset();
    bool IsLoaded() const { return valid && dataset; }
    bool IsNoPicture() const; // but what else archives keep among the images: a PDF, a treatment plan, a waveform
    void SetLoadFailure(const std::string& reason) { loadFailure = reason; } // why there is no data set yet
    bool Validate(std::string* reason = nullptr) const; // why not is logged; the reason is for the user
    std::string GetInvalidReason() const; // empty for a valid image, and for one that nobody has loaded yet
    std::string Describe() const;         // for the log

    // From the answer, else from the data set as it stands there. An empty value is none.
    std::optional<std::string> GetAttributeValue(std::uint32_t tag, Relatives relatives = Relatives::None,
                                                 ValueForm form = ValueForm::Display) const override {
        return GetFrameValue(1, tag, relatives, form);
    }
    // Archives and discs may list an image as somebody else's: the name in the data set, as stored. Mostly empty.
    std::string FindNameOfOtherPatient() const;
    // The same for any frame, where its value differs from that of the first one, which is 1.
    std::optional<std::string> GetFrameValue(int frame, std::uint32_t tag, Relatives relatives = Relatives::None,
                                             ValueForm form = ValueForm::Display) const;

    // For Value double, std::uint16_t, std::int32_t and std::string. Numbers come from the data set alone; without one
    // the value stays as it is. Texts are display values, and an empty one in the answer counts: what the archive has
    // cleared stays cleared.
    template <class Value>
    void GetInstanceProperty(std::uint32_t tag, Value& value, const std::type_identity_t<Value>& missing) const {
        GetFrameProperty(1, tag, value, missing);
    }
    template <class Value>
    void GetFrameProperty(int frame, std::uint32_t tag, Value& value,
                          const std::type_identity_t<Value>& missing) const {
        if (!FindProperty(frame, tag, value))
            value = missing;
    }

    // The images of the series that are seen one behind the other with this one: the one in the middle, then its
    // neighbours, also those that are still to be loaded. A radiograph is alone.
    std::vector<DMImage*> GetStackFromMiddle();
    bool IsSameKindAs(const DMImage& other) const; // of picture; both have their data sets
    const Slice& GetSlice(int frame) const;        // read once: series have thousands
    // From the darkest to the brightest pixel; null until somebody has looked for them.
    const DMWindowLevel* GetWindowOfPixels() const { return windowOfPixels.get(); }
    void SetWindowOfPixels(const DMWindowLevel& window);

    DMPresentationState* GetPresentationState(); // made on first use
    void CreatePresentationState();              // anew, as the data set wants it
    DMWindowLevel GetWindowOfFrame(int frame);   // its own, or else that of the presentation state
    DMFrameList* GetFrameList();                 // made on first use; null without a data set
    // Read from the stored records on first use, which needs a loaded image.
    std::shared_ptr<DMAnnotationsOverlay> GetAnnotationsOverlay();
    // The attributes have got the annotations that the archive has by now. What the user has changed since stays.
    void ReadNewAnnotations();
    void ReadUnreadableAnnotationsAgain();                // and tells again what is still missing
    void SetSeen(int frame) { seenFrames.insert(frame); } // by the user, in a viewport
    bool IsSeen(int frame) const { return seenFrames.contains(frame); }
    bool IsSeen() const { return !seenFrames.empty(); }
    // What the user should hear of the image, such as why its templates cannot be seen; each text is given out once.
    std::vector<std::string> TakeMessages() { return std::exchange(messages, {}); }

    void SetOrientation(const DMImageTransformation& orientation); // of all frames
    void RestoreOrientation();                                     // as it was when the image came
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

    void SetMammoOrientation(int code); // as the views tell it from the picture
    int GetMammoOrientation() const { return mammoOrientation; }
    bool IsMammoOrientationKnown() const { return mammoOrientationKnown; }

    // The height of a pixel divided by its width; that of the spacing where the image does not tell it.
    double GetPixelAspectRatio() const;
    bool GetPixelSpacing(double& row, double& column, int frame = 1) const;
    bool IsXRayShadow() const;                   // and no slice
    double GetMagnification() const;             // of a part of the breast that lies far above the detector; else 1
    std::optional<double> GetToldHeight() const; // in millimetres, of the detector or film of a radiograph
    // The size of a pixel after the aspect ratio has stretched the image, which is where annotations live. False when
    // the image tells none.
    bool GetCalibration(DMCalibrationInfo& calibration, int frame = 1) const;
    // Ultrasound may show parts of the body at different scales beside each other, and time or speed in place of
    // lengths.
    bool HasOneScale() const;
    bool ReachesTimeOrSpeed(const DMMeasurementAnnotation& measurement) const;
    bool SetCalibration(const DMCalibrationInfo& calibration); // true when it replaced another
    DMCalibrationInfo GetCalibrationOf(const DMMeasurementAnnotation& measurement) const;
    void CalibrateMeasurements();
    // Slices of PET each name one that reaches to their hottest pixel: nobody could compare them by it.
    bool HasUsefulWindow() const;
    DMTransformation GetTransformation() const; // stretches the image by its pixel aspect ratio

private:
    void FollowAspectRatio(DMCalibrationInfo& calibration) const;
    std::optional<std::string> FindDatasetValue(std::uint32_t tag, int frame = 1) const;
    std::string GetText(std::uint32_t tag) const; // also of an ancestor; empty when there is none

    bool FindProperty(int frame, std::uint32_t tag, double& value) const;
    bool FindProperty(int frame, std::uint32_t tag, std::uint16_t& value) const;
    bool FindProperty(int frame, std::uint32_t tag, std::int32_t& value) const;
    bool FindProperty(int frame, std::uint32_t tag, std::string& value) const;

    void ReadTextsOfAnswers();
    void CheckDatasetAgreement(std::uint32_t tag) const;
    void DiscardDataset(const std::string& reason);
    DMWindowLevel ReadWindowLevel(int frame) const;
    void ShowOrientation();
    int CountFrames() const;
    double FindRatioOfSpacing() const;
    bool IsCalibrationFromPixelSpacing(const std::string& calibration) const;
    bool IsPixelSpacingAtDetector() const;

    std::shared_ptr<DMDataset> dataset;
    std::unique_ptr<DMWindowLevel> windowOfPixels;
    std::unique_ptr<DMPresentationState> presentationState;
    std::shared_ptr<DMAnnotationsOverlay> annotationsOverlay; // shared with presentation states
    std::unique_ptr<DMFrameList> frameList;
    mutable std::vector<Slice> slices;            // of each frame that tells its own; empty before they are read
    std::optional<std::string> formerOrientation; // none: it has not been changed
    std::vector<std::string> messages;
    ImagePlane plane = ImagePlane::Unknown;
    std::string loadFailure;
    std::set<int> seenFrames;
    bool valid = false;
    bool mammoOrientationKnown = false;
    int mammoOrientation = 0;
    mutable double pixelAspectRatio = -1; // not read yet
};
