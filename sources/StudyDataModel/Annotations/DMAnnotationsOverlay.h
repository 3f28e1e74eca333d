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

    void ApplyCalibration(const DMCalibrationInfo& calibration); // to all measurements

    bool RemoveAnnotation(DMAnnotation* annotation) override; // a prosthesis goes with its last component
    bool DeleteAllPureAnnotations(AnnotationKind kind);       // true when there were any
    bool DeleteAllPlainAnnotations() { return DeleteAllPureAnnotations(AnnotationKind::Plain()); }
    bool DeleteAllMeasurements() { return DeleteAllPureAnnotations(AnnotationKind::Measurements()); }

private:
    RecordCoordinates coordinates;
};
