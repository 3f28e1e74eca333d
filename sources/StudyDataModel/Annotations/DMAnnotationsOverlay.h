#pragma once

#include "StudyDataModel/Annotations/DMOverlay.h"
#include "StudyDataModel/Annotations/RecordCoordinates.h"

class DMCalibrationInfo;

// The user's annotations and measurements of an image.
class DMAnnotationsOverlay : public DMOverlay {
public:
    explicit DMAnnotationsOverlay(const RecordCoordinates& coordinates = RecordCoordinates())
        : DMOverlay(OverlayType::Annotations), coordinates(coordinates) {}

    const RecordCoordinates& GetRecordCoordinates() const { return coordinates; }

    void WriteAnnotations(std::string& text) const; // appends the record of each annotation
    // Appends the records of the stored text that belong to other programs; true when there were any.
    static bool CarryOverForeignRecords(std::string_view storedText, std::string& text);

    // Several readers may write the annotations of one image. What is to be stored then: all that this one has written,
    // and of the present text the records of other programs and those that he has never known. Those that he has known
    // but not written he has deleted. Without a present text it is what he has written.
    static std::string MergeRecords(std::string_view presentText, std::string_view writtenText,
                                    std::string_view knownText);
    const std::string& GetKnownRecords() const { return knownRecords; } // read or written since the image came
    void AddKnownRecords(std::string_view text);

    void ApplyCalibration(const DMCalibrationInfo& calibration); // to all measurements

    // The selected one if it is there, else the newest, which lies on top.
    DMAnnotation* AnnotationAt(POINT point, int tolerance, bool filter, const TextPlaces& texts,
                               int frame = 0) const override;

    bool Contains(const DMAnnotation* annotation) const;      // also as a component of a prosthesis
    bool RemoveAnnotation(DMAnnotation* annotation) override; // a prosthesis goes with its last component
    // All that are seen on the frame; true when there were any.
    bool DeleteAllPureAnnotations(AnnotationKind kind, int frame = 0);
    bool DeleteAllPlainAnnotations(int frame = 0) { return DeleteAllPureAnnotations(AnnotationKind::Plain(), frame); }
    bool DeleteAllMeasurements(int frame = 0) {
        return DeleteAllPureAnnotations(AnnotationKind::Measurements(), frame);
    }

private:
    RecordCoordinates coordinates;
    std::string knownRecords;
};
